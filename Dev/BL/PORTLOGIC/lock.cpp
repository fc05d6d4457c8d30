// What makes a drive leave the bus and come back: the computer then sees what it may.

#include "Dev/BL/PORTLOGIC/relinks.h"
#include "Dev/BL/PORTLOGIC/rira_manager.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/mounted_volumes.h"
#include "Dev/Foun/vital_disks.h"
#include "mac/clock.h"

namespace {

// The first step of whatever sends a drive away.
Step MayLeave(IPSSD::eResult otherwise) {
  return {otherwise, "The Mac or its user works from the drive",
          [](Drive& drive) { return !IsVitalDisk(drive.index.PhyDrvNo()); }};
}

// Writes out the file systems of a drive that is about to leave. They stay mounted.
void WriteOut(const char* operation, const ISILDevIndex& index) {
  for (const mac::StatFs& volume : MountedVolumesOf(index.PhyDrvNo())) {
    if (mac::sync_volume_np(volume.f_mntonname) == 0) continue;
    TP_LOG_AS(operation, kModule, Failure, L"Failed to write out " << volume.f_mntonname);
  }
}

// Whether a drive relinks although it hasn't said so: its answer may have got lost. It takes a
// moment.
bool Leaves(const ISILDevIndexList& drives, unsigned char disk) {
  for (int looks = 10; looks > 0; --looks) {
    if (!drives.IsThere(disk)) return true;
    mac::Sleep(std::chrono::milliseconds(100));
  }
  return false;
}

}  // namespace

int RIRAMgr::Unlock(unsigned char disk, const std::string& password) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? Unlock(index, password) : eResult_NoDisk;
}

int RIRAMgr::Unlock(const ISILDevIndex* index, const std::string& password) {
  const char* name = __func__;
  return RunAlone(
      {name, kLocked, "Failed to init"}, index,
      {{eResult_WrongPassword, "", [&](Drive& drive) { return drive->ValidatePassword(password); }},
       {eResult_UnmountFailed, "Failed to unmount",
        [&](Drive& drive) { return SetDiskOffline(drive.index); }},
       {eResult_UnlockFailed, "Failed to unlock",
        [&](Drive& drive) {
          return Reaches(name, drive, ISIL_PortableSSD::eMode_Unlocked,
                         [&] { return drive->Unlock(password); });
        }},
       {eResult_RelinkFailed, "Failed to relink",
        [this](Drive& drive) { return SendAway(drive, eRelinkEvent_None); }}});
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
  return RunAlone(
      {name, kUnlocked, "Failed to init", kReaderUnlessKnown}, index,
      {MayLeave(eResult_LockFailed),
       {eResult_WrongPassword, "", [&](Drive& drive) { return drive->ValidatePassword(password); }},
       {eResult_LockFailed, "Failed to lock",
        [&](Drive& drive) {
          BreakEnrolment(name, drive);
          WriteOut(name, drive.index);  // a locked drive takes nothing more
          return Reaches(name, drive, ISIL_PortableSSD::eMode_Locked,
                         [&] { return drive->Lock(password); });
        }},
       {eResult_RelinkFailed, "Failed to relink", [this](Drive& drive) {
          SetBlockRelinkEvent(eRelinkEvent_Lock);
          return SendAway(drive, eRelinkEvent_Lock);
        }}});
}

int RIRAMgr::Relink(unsigned char disk) {
  const char* name = __func__;
  return RunAlone({name, kUnchecked, "Failed to init"}, disk,
                  {MayLeave(eResult_RelinkFailed),
                   {eResult_RelinkFailed, "Failed to relink", [&](Drive& drive) {
                      WriteOut(name, drive.index);
                      return SendAway(drive, blockedRelinkEvent_);
                    }}});
}

// ---- The way out and back ----

// The one step that relinks. 1: the drive is back in its place, or nobody can wait for it, since it
// isn't in the service's list.
int RIRAMgr::SendAway(Drive& drive, eRelinkEvent reason) const {
  const std::string before = drive.index.DevPath() ? drive.index.DevPath() : "";
  const auto disk = FindDisk(before);
  if (!disk) return drive->Relink();

  Relinks::Away away(before, *disk, reason);
  if (drive->Relink() != 1 && !Leaves(*list_, *disk)) return 2;
  std::string after;
  const int result = AwaitReturn(*disk, before, after);
  if (result == ZOR_OK) away.IsBack(after);
  return result == ZOR_OUT_OF_RANGE ? 2 : 1;
}

// As that of the list. `after` gets the path of the drive that is back.
int RIRAMgr::AwaitReturn(unsigned char disk, const std::string& before, std::string& after) const {
  const auto isBack = [&] {
    const ISILDevIndex* now = nullptr;
    if (list_->GetDevIndex(&now, disk) != ZOR_OK || !now || !now->DevPath()) return false;
    after = now->DevPath();
    return DeviceIn(after) != DeviceIn(before) && list_->IsThere(disk);
  };
  if (isBack()) return ZOR_OK;  // a scan was faster
  const eZOR_Err result = list_->AwaitReturn(disk);
  return isBack() ? ZOR_OK : result;
}

bool RIRAMgr::IsNews(eDeviceEvent event, const std::string& devicePath) const {
  return Relinks::IsNews(event, devicePath);
}

std::optional<unsigned char> RIRAMgr::FindDisk(const std::string& devicePath) const {
  const std::string device = DeviceIn(devicePath);
  if (device.empty()) return std::nullopt;
  for (unsigned i = 0; list_ != nullptr && i < list_->GetCount(); ++i) {
    const ISILDevIndex* drive = nullptr;
    if (list_->GetDevIndex(&drive, i) != ZOR_OK || !drive || !drive->DevPath()) continue;
    if (DeviceIn(drive->DevPath()) == device) return static_cast<unsigned char>(i);
  }
  return Relinks::FindDisk(devicePath);
}
