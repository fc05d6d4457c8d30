// Secure erase: of a portable drive by its own command, and the sticks from which internal drives
// could be erased. On this platform there are none of these, and none can be made.
//
//   auto logic = LoadObject<CreateSecureEraseFunction>("ERASELOGIC", "CreateNew_SecureErase");
//   logic->SetZOR(manager, drives);
//   if (logic->EraseRIRA(index) == IERASELOGIC::kErased) ...
//
// One thread at a time.

#pragma once

#include <cstdint>
#include <functional>

#include "Dev/CPL/manager.h"
#include "Dev/ZOR/ZORCommon/manager.h"

class IERASELOGIC {
 public:
  enum eEraseResult : int {
    kNotTried = 0,  // nobody serves the security of this drive, or it isn't there
    kErased = 1,
    kRefused = 2,  // by the drive, also where its family can't do it
  };

  virtual ~IERASELOGIC() = default;
  virtual void Release() = 0;

  // Nobody calls it on this platform: an erase tells nothing until its end.
  virtual void SetProgressCallBackFunc(std::function<void(unsigned char)> callback) = 0;
  // All stay the caller's.
  virtual void SetZOR(const ISILManager* manager, const ISILDevIndexList* drives) = 0;
  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;  // before GetUSBDiskList

  // Lists the disks of which a stick could be made anew; always 1. Positions below are those of the
  // list, and throw std::out_of_range beyond its end; texts are valid until the next list.
  virtual int GetUSBDiskList() = 0;
  virtual unsigned char GetUSBDiskCount() = 0;
  virtual const wchar_t* GetUSBDriveLabel(unsigned char position) = 0;
  virtual const wchar_t* GetUSBDriveInfo(unsigned char position) = 0;
  virtual unsigned GetPhysicalDriveNum(unsigned char position) = 0;
  virtual int MakeUSB(const wchar_t* drive, bool uefi) = 0;  // always 0: it can't

  // ERASES THE DRIVE at this index, whatever is mounted. Blocks until it has answered.
  virtual int EraseRIRA(unsigned char diskIndex) = 0;
};

// The export of the library with the load name ERASELOGIC. Never null.
extern "C" IERASELOGIC* CreateNew_SecureErase();
using CreateSecureEraseFunction = IERASELOGIC* (*)();
