// What makes a drive leave the bus and come back: the computer then sees what it may.

#include "Dev/BL/PORTLOGIC/rira_manager.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/logger.h"
#include "mac/disks.h"

namespace {

// Writes out the file systems of a drive that is about to leave. They stay mounted.
void WriteOut(const char* operation, const ISILDevIndex& index) {
  const mac::DASessionRef session = mac::DASessionCreate();
  const auto device = [](const mac::DADiskRef& disk) {
    return mac::DADiskCopyDescription(disk)[mac::kDADiskDescriptionDevicePathKey];
  };
  const mac::Value drive =
      device(mac::DADiskCreateFromBSDName(session, "disk" + std::to_string(index.PhyDrvNo())));
  if (!drive.exists()) return;

  for (const mac::StatFs& volume : mac::getmntinfo()) {
    if (device(mac::DADiskCreateFromVolumePath(session, volume.f_mntonname)) != drive) continue;
    if (mac::sync_volume_np(volume.f_mntonname) == 0) continue;
    TP_LOG_AS(operation, kModule, Failure, L"Failed to write out " << volume.f_mntonname);
  }
}

}  // namespace

int RIRAMgr::Unlock(unsigned char disk, const std::string& password) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? Unlock(index, password) : eResult_NoDisk;
}

int RIRAMgr::Unlock(const ISILDevIndex* index, const std::string& password) {
  return Run(
      {__func__, kLocked, "Failed to init"}, index,
      {{eResult_WrongPassword, "", [&](Drive& drive) { return drive->ValidatePassword(password); }},
       {eResult_UnmountFailed, "Failed to unmount",
        [&](Drive& drive) { return SetDiskOffline(drive.index); }},
       {eResult_UnlockFailed, "Failed to unlock",
        [&](Drive& drive) { return drive->Unlock(password); }},
       {eResult_RelinkFailed, "Failed to relink", [](Drive& drive) { return drive->Relink(); }}});
}

bool RIRAMgr::SetDiskOffline(const ISILDevIndex& index) const {
  constexpr wchar_t kOwnModule[] = L"RIRAMgr";
  if (platform_ == nullptr) {
    TP_LOG(kOwnModule, Failure, L"Null pointer");
    return false;
  }
  const auto disk = Make<ICPLDisk>(*platform_);
  if (!disk) {
    TP_LOG(kOwnModule, Failure, L"CPL Manager failed to create ICPLDisk instance");
    return false;
  }
  return disk->SetDiskOffline(index.PhyDrvNo());
}

int RIRAMgr::Lock(unsigned char disk, const std::string& password) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? Lock(index, password) : eResult_NoDisk;
}

int RIRAMgr::Lock(const ISILDevIndex* index, const std::string& password) {
  const char* name = __func__;
  return Run(
      {name, kUnlocked, "Failed to init"}, index,
      {{eResult_WrongPassword, "", [&](Drive& drive) { return drive->ValidatePassword(password); }},
       {eResult_LockFailed, "Failed to lock",
        [&](Drive& drive) {
          WriteOut(name, drive.index);  // a locked drive takes nothing more
          return drive->Lock(password);
        }},
       {eResult_RelinkFailed, "Failed to relink", [this](Drive& drive) {
          SetBlockRelinkEvent(eRelinkEvent_Lock);
          return drive->Relink();
        }}});
}

int RIRAMgr::Relink(unsigned char disk) {
  const char* name = __func__;
  bool leaves = false;
  const auto relink = [&](Drive& drive) {
    WriteOut(name, drive.index);
    leaves = drive->Relink() == 1;
    return 1;
  };
  const int result = Run({name, kUnchecked, "Failed to init"}, disk,
                         {{eResult_RelinkFailed, "Failed to relink", relink}});
  // The caller has stored its event already. Without a departure it would be taken for that of the
  // next drive.
  if (!leaves) SetBlockRelinkEvent(eRelinkEvent_None);
  return result;
}
