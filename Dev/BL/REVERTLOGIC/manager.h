// The PSID revert manager: takes a drive back to its first state, with the number that is printed
// on it. EVERYTHING ON THE DRIVE IS LOST.
//
//   auto logic = LoadObject<CreateRevertLogicFunction>("REVERTLOGIC", "GetNewREVERTLOGIC");
//   logic->SetZOR(drives, manager);
//   logic->SetCPL(platform);
//   logic->SetDiskIndex(disk);
//   if (logic->SetPSID(psid) != IREVERTLOGIC::kAccepted) ...
//   logic->DoPSIDRevert();
//
// Of the maker's portable drives it only knows whether they can be reverted: the portable-drive
// manager does that. One thread at a time.

#pragma once

#include "Dev/CPL/manager.h"
#include "Dev/ZOR/ZORCommon/manager.h"

class IREVERTLOGIC {
 public:
  enum : int { kNothingDone = 0, kReverted = 1, kFailed = 2 };  // of DoPSIDRevert
  enum : int { kAccepted = 1, kInvalidCharacter = 3 };          // of SetPSID

  virtual ~IREVERTLOGIC() = default;
  virtual void Release() = 0;

  virtual int CheckPSIDRevertSupported() = 0;          // 1 or 0
  virtual bool CheckPSIDRevertSupportedForRIRA() = 0;  // a portable drive is locked

  // Asks the drive first by which road it can be reverted. Nothing is done without one.
  virtual int DoPSIDRevert() = 0;

  virtual void SetDiskIndex(unsigned char disk) = 0;

  // Letters, which become capitals, and digits. What comes behind the 32nd isn't looked at.
  virtual int SetPSID(const unsigned char* psid) = 0;

  // These stay the caller's.
  virtual void SetZOR(const ISILDevIndexList* drives, const ISILManager* manager) = 0;
  virtual void SetCPL(const ICPLManager* platform) = 0;
};

// 1, and a manager that the caller frees with `Release`; 0 when none could be made.
extern "C" int GetNewREVERTLOGIC(IREVERTLOGIC** out);
using CreateRevertLogicFunction = int (*)(IREVERTLOGIC**);
