// What fills a drive: clean-up handlers and the classification of files. libdrivelogic, with the
// load name DRIVELOGIC, which the maker ships beside the system.
//
// A volume is a device name such as "disk3s1". Numeric results: 0 done, 1 unknown volume, 2 no
// handlers prepared, 3 cannot read, 4 cannot delete, 5 stopped, 6 busy, 7 other.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

class ICPLManager;
class IDIM;

struct VolumeBytes {
  std::string volume;
  uint64_t bytes;
};

struct CLEAN_HANDLE_INFO {
  std::string defaultName, displayName, description;
  uint64_t bytesUsed;
  bool state;
  int priority;
  bool viewButton;
  std::vector<VolumeBytes> volumes;
};

struct CLEAN_SELECTION {
  std::string defaultName;
  bool selected;
};

// Types: 0 pictures, 1 video, 2 audio, 3 documents, 4 the rest.
struct CLASSIFY_DETAILS_INFO {
  uint32_t type;
  uint64_t size, files;
};

struct CLASSIFY_SCAN_RESULT {
  int32_t result;
  std::string path;  // as it was given
  uint64_t files, folders, totalSpace, usedSpace;
  std::vector<CLASSIFY_DETAILS_INFO> details;
};

class IClassifyResult {
 public:
  virtual ~IClassifyResult() = default;
  virtual void Release() = 0;
  virtual const std::vector<CLASSIFY_DETAILS_INFO>& GetDetails() = 0;
};

class IDRIVELOGIC {
 public:
  virtual ~IDRIVELOGIC() = default;
  virtual void Release() = 0;  // stops a scan; no callback comes after it

  virtual uint32_t InitCleanHandlers(const std::string& volume) = 0;
  virtual uint32_t ScanCleanHandlers(std::vector<CLEAN_HANDLE_INFO>& out) = 0;
  // What was freed is in `freed` also when the result is a failure.
  virtual uint32_t PurgeCleanHandlers(const std::vector<CLEAN_SELECTION>& selection,
                                      std::vector<VolumeBytes>& freed) = 0;
  virtual void DeactivateCleanHandlers() = 0;

  // Returns at once; the callback gets the result, once, on a thread of the library. A start while
  // another scan runs ends with 6.
  virtual void StartClassifyScan(const std::string& path, uint64_t usedSpace,
                                 uint64_t totalSpace) = 0;
  virtual void ClearClassifyScanResults() = 0;
  // Belongs to the caller. Null: nothing is known of the volume.
  virtual IClassifyResult* GetVolumeClassifyResult(const std::string& volume) = 0;
  virtual void SetClassifyScanCallback(void (*ended)(CLASSIFY_SCAN_RESULT)) = 0;

  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;
  virtual void SetDIM(IDIM* drives) = 0;
};

extern "C" IDRIVELOGIC* CreateNew_DRIVELOGIC();
using CreateDriveLogicFunction = IDRIVELOGIC* (*)();
