// The firmware update of internal drives, from a package to the drive.
//
//   auto updater = LoadObject<CreateFirmwareUpdateFunction>("FWUPDATE", "CreateNew_FWUMgr");
//   updater->SetZOR(manager, list);
//   updater->SetBL(drives);
//   updater->SetCPL(platform);
//   const int result = updater->DownloadFirmware(disk, package, version, key, 32);
//
// One manager makes one update, on its caller's thread. Nothing is thrown.

#pragma once

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/CPL/manager.h"
#include "Dev/ZOR/ZORCommon/manager.h"

// How the update of one drive, internal or portable, has ended. The user interface gets it as a
// number. Any other value is the flasher's own (9 to 20).
enum eFWU_Err : unsigned {
  FWU_DONE = 1,
  FWU_NO_DRIVE = 2,       // no record of the drive; or the flasher has failed without a reason
  FWU_NOTHING_TO_DO = 3,  // nothing is offered for the drive
  FWU_FILE_FAILED = 4,    // a temporary file can't be removed; or a portable drive's update failed
  FWU_BAD_PACKAGE = 5,    // it can't be read, or has no image for the drive
  FWU_NO_LIBRARY = 6,     // the updating library, or the flasher
  FWU_NOT_DOWNLOADED = 7,
  FWU_NO_ANSWER = 22,      // from the server
  FWU_UNAVAILABLE = 23,    // it has nothing to fetch: "AVAIL" is 1
  FWU_UNAVAILABLE_2 = 24,  // "AVAIL" is 2
  FWU_NO_KEY = 25,         // its answer lacks the key of the package
};

class IFWUPDATE {
 public:
  virtual ~IFWUPDATE() = default;
  virtual void Release() = 0;

  // All four stay the caller's. All are needed.
  virtual void SetBL(const IDIM* drives) = 0;
  virtual void SetZOR(const ISILManager* manager, const ISILDevIndexList* list) = 0;
  virtual void SetCPL(const ICPLManager* platform) = 0;

  // 1 to 6 of eFWU_Err, or what the flasher answers. `image` names the image in the package. The
  // key has 32 bytes. Takes the package away, and unpacks it beside itself, where the caller
  // removes what is left. Loads the library FWFLASH, which may come with the package, and has
  // given it back when it returns.
  virtual int DownloadFirmware(unsigned disk, const wchar_t* package, const char* image,
                               const unsigned char* key, unsigned char keyLength) = 0;
};

// Frees itself with `Release`. Never null.
extern "C" IFWUPDATE* CreateNew_FWUMgr();
using CreateFirmwareUpdateFunction = IFWUPDATE* (*)();
