// What updates bring to portable drives: firmware, the firmware of their bridge, and their secure
// area, each from a package to the drive.
//
//   const char* factory = "CreateNew_RIRAUpdateManager";
//   auto updater = LoadObject<CreatePortUpdateFunction>("PORTUPDATE", factory);
//   if (!updater || updater->Init() != 1) return 6;
//   updater->SetZOR(manager, list);
//   updater->SetCPL(platform);
//   const int result = updater->DownloadFirmware(disk, folder, package, key);
//
// One manager does one thing at a time, on its caller's thread. Nothing is thrown.

#pragma once

#include <string>

#include "Dev/CPL/manager.h"
#include "Dev/ZOR/ZORCommon/manager.h"

class IPORTUPDATE {
 public:
  // What the operations answer, as an int.
  enum eResult : int {
    eResult_Done = 1,
    eResult_NoLibrary = 2,  // PORTLOGIC; for `Init` FILECRYPT
    eResult_NoFactory = 3,
    eResult_NoEncryptor = 4,
    eResult_Exception = 5,
    eResult_NoUnzip = 6,
    eResult_UnzipNotStarted = 8,
    eResult_UnzipFailed = 9,
    eResult_InvalidPackage = 10,  // or not this key, or nothing in it for this drive
    eResult_ReadBufferFailed = 11,
    eResult_FirmwareFailed = 12,  // the drive's, or its bridge's
    eResult_SecureAreaFailed = 13,
    eResult_NoSystemObject = 15,
  };

  virtual ~IPORTUPDATE() = default;
  virtual void Release() = 0;

  // All stay the caller's, and may be replaced between operations. `UnzipAndDecryptImage` needs no
  // drives.
  virtual void SetZOR(const ISILManager* manager, const ISILDevIndexList* list) = 0;
  virtual void SetCPL(const ICPLManager* platform) = 0;

  virtual int Init() = 0;  // once, before anything else

  // `disk` is the drive's place in the device-index list. The package is unpacked into the folder
  // `folder` + "output", without a slash between them, and everything stays there for the caller to
  // remove. `key` is the package's, as Base64 text. What they bring shows after `Relink`.
  virtual int DownloadBridgeFirmware(unsigned char disk, const std::wstring& folder,
                                     const std::wstring& package, const std::string& key) = 0;
  virtual int DownloadFirmware(unsigned char disk, const std::wstring& folder,
                               const std::wstring& package, const std::string& key) = 0;
  virtual int DownloadSArea(unsigned char disk, const std::wstring& folder,
                            const std::wstring& package, const std::string& key) = 0;

  // The drive leaves the bus and comes back. 1 also when it has stayed: it has refused, or somebody
  // uses it. Then what has been brought shows when it is plugged in anew.
  virtual int Relink(unsigned char disk) = 0;

  // Only makes the file of a secure area, and tells where it lies. `image` stays as it was on
  // failure.
  virtual int UnzipAndDecryptImage(std::wstring& image, const std::wstring& folder,
                                   const std::wstring& package, const std::string& key) = 0;
};

// Frees itself with `Release`.
extern "C" IPORTUPDATE* CreateNew_RIRAUpdateManager();
using CreatePortUpdateFunction = IPORTUPDATE* (*)();
