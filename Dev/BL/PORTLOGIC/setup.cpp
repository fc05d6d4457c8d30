// A new drive, its owner's name, and the way back to a new one.

#include "Dev/BL/PORTLOGIC/rira_manager.h"
#include "Dev/BL/PORTLOGIC/sole_change.h"

int RIRAMgr::SetMasterName(unsigned char disk, const std::string& name) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? SetMasterName(index, name) : eResult_NoDisk;
}

int RIRAMgr::SetMasterName(unsigned char disk, const std::string& name,
                           const std::string& password) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? SetMasterName(index, name, password) : eResult_NoDisk;
}

int RIRAMgr::SetMasterName(const ISILDevIndex* index, const std::string& name) {
  // The name alone settles that the drive lives without a password, so an unlocked drive is
  // refused here.
  return Run({__func__, kNotSetUp | kSecurityOff}, index,
             {{eResult_SetNameFailed, "Failed to set name",
               [&](Drive& drive) { return drive->SetMasterUserNameWithoutPassword(name); }}});
}

// A first set-up that was cut short may have left the name without the password. Asked for again,
// it is finished.
int RIRAMgr::SetMasterName(const ISILDevIndex* index, const std::string& name,
                           const std::string& password) {
  using Portable = ISIL_PortableSSD;
  // Taken here because `__func__` inside a lambda would name the lambda's own operator.
  const char* operation = __func__;
  // Claimed before the drive is opened and held until the operation returns. Whether a refusal
  // matters is known only once the mode is, hence `isSole` below instead of `RunAlone`.
  const SoleChange change(index);
  // With security off, the same name is the sign of a set-up that was cut short. Another name
  // means that the owner chose to live without a password, and it is refused.
  const auto isOffered = [&](Drive& drive) {
    return drive->GetMode() != Portable::eMode_SecurityOff || drive->GetMasterUserName() == name;
  };
  // An unlocked drive only gets another name, which may happen beside another change.
  const auto isSole = [&](Drive& drive) {
    return change || drive->GetMode() == Portable::eMode_Unlocked;
  };
  const auto set = [&](Drive& drive) -> int {
    const auto setName = [&] { return drive->SetMasterUserName(name, password); };
    const bool hasName = drive->GetMode() == Portable::eMode_SecurityOff;
    // Where the name is already stored only the password is missing; a drive that isn't set up
    // gets both in one call.
    const auto setUp = [&] { return hasName ? drive->SetPassword(password) : setName(); };
    // Leaves before `BreakEnrolment`: a mere change of name doesn't end an enrolment that is under
    // way.
    if (drive->GetMode() == Portable::eMode_Unlocked) return setName();
    BreakEnrolment(operation, drive);
    if (Done(operation, "", setUp)) return 1;
    // The password has arrived although the step failed, but the name may not have. It is sent
    // again, now with the password that the drive has. The 2 stands for failure, as anything but 1
    // does.
    return HasTaken(operation, drive, password) ? setName() : 2;
  };
  // The steps run in this order and the first failure ends them, so both checks come before
  // anything is written.
  return Run({operation, kNotSetUp | kSecurityOff | kUnlocked, "Failed Init", kReaderUnlessKnown},
             index,
             {{eResult_WrongMode, "Invalid mode, mode: 2", isOffered},
              {eResult_WrongMode, SoleChange::kRefusal, isSole},
              {eResult_SetNameFailed, "Failed to set name", set}});
}

int RIRAMgr::InitTCG(unsigned char disk, bool anyMode) {
  // `kUnchecked` goes further than `kAnyMode`: the drive isn't even asked for its status.
  return RunAlone({__func__, anyMode ? kUnchecked : kFactory}, disk,
                  {{eResult_InitTcgFailed, "Failed to initialize the TCG",
                    [](Drive& drive) { return drive->InitTCGDevice(); }}});
}

int RIRAMgr::Revert(unsigned char disk, const std::string& psid, bool anyMode) {
  const char* name = __func__;
  // Two steps: when the second fails, the answer is `eResult_InitTcgFailed`, and the drive has
  // been erased all the same.
  return RunAlone({name, anyMode ? kUnchecked : kLocked}, disk,
                  {{eResult_RevertFailed, "Failed to revert",
                    [&](Drive& drive) {
                      const int result = drive->Revert(psid);
                      // Only after success, so a wrong PSID leaves a running enrolment alone.
                      if (result == 1) BreakEnrolment(name, drive);
                      return result;
                    }},
                   {eResult_InitTcgFailed, "Failed to initialize the TCG",
                    [](Drive& drive) { return drive->InitTCGDevice(); }}});
}

int RIRAMgr::CheckPSID(unsigned char disk, const std::string& psid, bool anyMode) {
  // Changes nothing, so it uses `Run` and is answered also while another operation changes the
  // drive.
  return Run(
      {__func__, anyMode ? kUnchecked : kLocked}, disk,
      {{eResult_WrongPsid, "Invalid PSID", [&](Drive& drive) { return drive->CheckPSID(psid); }}});
}
