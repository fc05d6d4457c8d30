// What fills a drive: clean-up handlers and the classification of files. libdrivelogic, with the
// load name DRIVELOGIC, which the maker ships beside the system.
//
// A volume is a device name such as "disk3s1". An APFS container's name ("disk1") stands for all
// its mounted volumes.
//
// One thread at a time uses the clean-up operations; the others may be called from any thread.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

class ICPLManager;
class IDIM;

// What operations with a numeric result answer.
enum eDRIVELOGIC_Err : uint32_t {
  DRIVELOGIC_DONE = 0,
  DRIVELOGIC_UNKNOWN_VOLUME = 1,
  DRIVELOGIC_NO_HANDLERS = 2,  // none were prepared, or they were another volume's
  DRIVELOGIC_CANNOT_READ = 3,
  DRIVELOGIC_CANNOT_DELETE = 4,
  DRIVELOGIC_STOPPED = 5,
  DRIVELOGIC_BUSY = 6,
  DRIVELOGIC_OTHER = 7,
};

struct VolumeBytes {
  std::string volume;
  uint64_t bytes;
};

// Default names are never used again for another volume, not even for one with the same device
// name.
struct CLEAN_HANDLE_INFO {
  std::string defaultName, displayName, description;
  uint64_t bytesUsed;  // what it could free
  bool state;          // chosen from the start
  int priority;        // its place in the list
  bool viewButton;
  std::vector<VolumeBytes> volumes;  // what lies on each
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

  // Prepares the handlers of this volume in place of those before.
  virtual uint32_t InitCleanHandlers(const std::string& volume) = 0;
  virtual uint32_t ScanCleanHandlers(std::vector<CLEAN_HANDLE_INFO>& out) = 0;
  // Deletes nothing unless all chosen handlers are the prepared ones, and their volumes still
  // there. What was freed is in `freed` also when the result is a failure.
  virtual uint32_t PurgeCleanHandlers(const std::vector<CLEAN_SELECTION>& selection,
                                      std::vector<VolumeBytes>& freed) = 0;
  virtual void DeactivateCleanHandlers() = 0;

  // Of a volume or a folder. Returns at once; the callback gets the result, once, on a thread of
  // the library. A start while another scan runs ends with `DRIVELOGIC_BUSY`.
  virtual void StartClassifyScan(const std::string& path, uint64_t usedSpace,
                                 uint64_t totalSpace) = 0;
  virtual void ClearClassifyScanResults() = 0;
  // Belongs to the caller. Null: no scan of the whole volume has come to its end.
  virtual IClassifyResult* GetVolumeClassifyResult(const std::string& volume) = 0;
  virtual void SetClassifyScanCallback(void (*ended)(CLASSIFY_SCAN_RESULT)) = 0;

  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;
  virtual void SetDIM(IDIM* drives) = 0;
};

extern "C" IDRIVELOGIC* CreateNew_DRIVELOGIC();
using CreateDriveLogicFunction = IDRIVELOGIC* (*)();
