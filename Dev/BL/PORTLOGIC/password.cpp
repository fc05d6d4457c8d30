// The password of a drive.
//
// Fingerprints that outlived a password would open the drive under its next one. So a drive that
// doesn't say what it is counts as one with a reader when it gets or loses a password, which does
// no harm to others.

#include "Dev/BL/PORTLOGIC/rira_manager.h"

using Portable = ISIL_PortableSSD;

bool HasTaken(const char* operation, Drive& drive, const std::string& password) {
  return ModeNow(operation, drive) == Portable::eMode_Unlocked &&
         Done(operation, "", [&] { return drive->ValidatePassword(password); });
}

int RIRAMgr::SetPassword(unsigned char disk, const std::string& password) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? SetPassword(index, password) : eResult_NoDisk;
}

int RIRAMgr::SetPassword(const ISILDevIndex* index, const std::string& password) {
  const char* name = __func__;
  const auto set = [&](Drive& drive) {
    BreakEnrolment(name, drive);
    return Done(name, "", [&] { return drive->SetPassword(password); }) ||
           HasTaken(name, drive, password);
  };
  return RunAlone({name, kSecurityOff, "Failed Init", kReaderUnlessKnown}, index,
                  {{eResult_SetPasswordFailed, "Failed to set password", set}});
}

int RIRAMgr::RemovePassword(unsigned char disk, const std::string& password) {
  const char* name = __func__;
  const auto remove = [&](Drive& drive) {
    BreakEnrolment(name, drive);
    const auto deletePassword = [&] { return drive->DeletePassword(password); };
    if (Done(name, "", deletePassword)) return true;
    if (ModeNow(name, drive) != Portable::eMode_SecurityOff) return false;
    // Its answer got lost, and the drive's object didn't come to the fingerprints.
    if (drive.hasReader) RemoveAllFingerprints(name, drive);
    return true;
  };
  return Run(
      {name, kUnlocked, "Failed Init", kReaderUnlessKnown}, disk,
      {{eResult_WrongPassword, "", [&](Drive& drive) { return drive->ValidatePassword(password); }},
       {eResult_RemovePasswordFailed, "Failed to delete password", remove}});
}

// Only when nobody knows whether the drive has taken it, the new password is tried: drives count
// wrong ones.
int RIRAMgr::ChangePassword(unsigned char disk, const std::string& oldPassword,
                            const std::string& newPassword) {
  const auto change = [&](Drive& drive) {
    const int result = drive->ChangePassword(oldPassword, newPassword);
    return result == Portable::eResult_Unclear ? drive->ValidatePassword(newPassword) : result;
  };
  return Run({__func__, kUnlocked}, disk,
             {{eResult_ChangePasswordFailed, "Failed to change password", change}});
}

int RIRAMgr::ValidatePassword(unsigned char disk, const std::string& password) {
  return Run({__func__, kUnlocked, "Failed to init"}, disk,
             {{eResult_WrongPassword, "",
               [&](Drive& drive) { return drive->ValidatePassword(password); }}});
}
