// What a caller gives and gets when it asks the server for one update, or reports how it went.
// Plain values; narrow texts are UTF-8.

#pragma once

#include <cstdint>
#include <string>

// Which update is wanted: a feature module by its code, "FWUP" (a drive's firmware), "BB" (a
// portable drive's bridge), "SAREA" (its secure area) or "INSTALLER".
struct U1_UpdateReqData {
  std::string talveronVersion;  // of the running application
  std::string functionName;
  std::string originName;
  std::string model;
  std::string firmwareRevision;
  std::string currentVersion;  // of what is to be updated
  std::string latestVersion;   // as the server offered it
  std::string serialNumber;
};

struct V1_UpdateResData {
  int32_t available = 0;  // 1 and 2: there is nothing to fetch, for two reasons; else `url` holds
  std::string functionName;
  std::string originName;
  std::string url;
  std::string hash;        // of the archive: SHA-256 in Base64; a secure area's is "hash_key"
  std::string packageKey;  // a secret: never logged, and wiped after use
  std::string currentVersion;
  std::string latestVersion;
  std::string serialNumber;
};

// Downloads that users give up, each alone.
enum GivenUp { kInstallerDownload, kImageDownload };

// How one update went. The server gets type * 100 + detail.
enum eT3ResultType : uint8_t {
  kModuleInstalled = 1,
  kModuleUpdated = 2,
  kFirmwareUpdated = 3,  // module name "FWUP"
  kInstallerRun = 4,
  kAccelerationChanged = 5,  // module name "VARDEN"
};

struct _T3DataSet {
  std::wstring serialNumber;
  std::wstring firmwareRevision;
  std::wstring targetVersion;
  std::wstring moduleName;
  uint8_t resultType = 0;
  int8_t resultDetail = 0;  // 0 when all went well
};
