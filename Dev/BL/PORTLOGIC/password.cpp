// The password of a drive.

#include "Dev/BL/PORTLOGIC/rira_manager.h"

int RIRAMgr::SetPassword(unsigned char disk, const std::string& password) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? SetPassword(index, password) : eResult_NoDisk;
}

int RIRAMgr::SetPassword(const ISILDevIndex* index, const std::string& password) {
  return Run({__func__, kSecurityOff}, index,
             {{eResult_SetPasswordFailed, "Failed to set password",
               [&](Drive& drive) { return drive->SetPassword(password); }}});
}

// Fingerprints that outlived the password would open the drive under its next one. So a drive that
// doesn't say what it is counts as one with a reader, which does no harm to others.
int RIRAMgr::RemovePassword(unsigned char disk, const std::string& password) {
  constexpr bool kReaderUnlessKnown = true;
  const char* name = __func__;
  return Run(
      {name, kUnlocked, "Failed Init", kReaderUnlessKnown}, disk,
      {{eResult_WrongPassword, "", [&](Drive& drive) { return drive->ValidatePassword(password); }},
       {eResult_RemovePasswordFailed, "Failed to delete password", [&](Drive& drive) {
          BreakEnrolment(name, drive);
          return drive->DeletePassword(password);
        }}});
}

int RIRAMgr::ChangePassword(unsigned char disk, const std::string& oldPassword,
                            const std::string& newPassword) {
  return Run({__func__, kUnlocked}, disk,
             {{eResult_ChangePasswordFailed, "Failed to change password",
               [&](Drive& drive) { return drive->ChangePassword(oldPassword, newPassword); }}});
}

int RIRAMgr::ValidatePassword(unsigned char disk, const std::string& password) {
  return Run({__func__, kUnlocked, "Failed to init"}, disk,
             {{eResult_WrongPassword, "",
               [&](Drive& drive) { return drive->ValidatePassword(password); }}});
}
