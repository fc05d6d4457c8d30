// A new drive, its owner's name, and the way back to a new one.

#include "Dev/BL/PORTLOGIC/rira_manager.h"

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
  return Run({__func__, kNotSetUp | kSecurityOff}, index,
             {{eResult_SetNameFailed, "Failed to set name",
               [&](Drive& drive) { return drive->SetMasterUserNameWithoutPassword(name); }}});
}

int RIRAMgr::SetMasterName(const ISILDevIndex* index, const std::string& name,
                           const std::string& password) {
  return Run({__func__, kNotSetUp | kUnlocked}, index,
             {{eResult_SetNameFailed, "Failed to set name",
               [&](Drive& drive) { return drive->SetMasterUserName(name, password); }}});
}

int RIRAMgr::InitTCG(unsigned char disk, bool anyMode) {
  return Run({__func__, anyMode ? kUnchecked : kFactory}, disk,
             {{eResult_InitTcgFailed, "Failed to initialize the TCG",
               [](Drive& drive) { return drive->InitTCGDevice(); }}});
}

int RIRAMgr::Revert(unsigned char disk, const std::string& psid, bool anyMode) {
  return Run({__func__, anyMode ? kUnchecked : kLocked}, disk,
             {{eResult_RevertFailed, "Failed to revert",
               [&](Drive& drive) { return drive->Revert(psid); }},
              {eResult_InitTcgFailed, "Failed to initialize the TCG",
               [](Drive& drive) { return drive->InitTCGDevice(); }}});
}

int RIRAMgr::CheckPSID(unsigned char disk, const std::string& psid, bool anyMode) {
  return Run(
      {__func__, anyMode ? kUnchecked : kLocked}, disk,
      {{eResult_WrongPsid, "Invalid PSID", [&](Drive& drive) { return drive->CheckPSID(psid); }}});
}
