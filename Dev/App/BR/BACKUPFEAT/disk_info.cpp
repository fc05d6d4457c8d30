// What the user interfaces show before a backup: drives, the stored choice, and what would be
// copied now.

#include <algorithm>

#include "Dev/App/BR/BACKUPFEAT/Engine/folder_sizes.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/volume_folders.h"
#include "Dev/App/BR/BACKUPFEAT/backup_feat.h"

using Request = BRPresMsg;

namespace {

// Shared by FindPref and ChangeTarget, so a failure in either is logged under the name of the
// request they serve.
void LogNoPref() {
  TP_LOG_AS("GetBRDiskInfo", kModule, Failure,
            "Failed to get target info from backup preference file");
}

}  // namespace

// Puts the drive itself into the answer first; what follows depends on the request type. kSources
// and kDriveAlone end before a preference is read. The others go through FindPref and then measure
// either all chosen volumes or the one target. GetBKPFolderInfo later builds on what is left in
// `described_`.
BRFeatMsg::Error BACKUPFEAT::GetBRDiskInfo(const Request& request, BRFeatMsg& answer) {
  answer.oprType = request.oprType;
  Drive drive;
  if (!SetBasicDeviceInfo(request.diskIndex, drive)) return BRFeatMsg::kFailed;
  answer.diskInfoList.targetDrive = drive;
  // Another request for the same index keeps the target and types found before. A different index
  // drops them, so that GetBKPFolderInfo can't measure against a volume of the drive shown
  // earlier.
  if (described_.diskIndex != request.diskIndex) {
    described_ = {request.diskIndex, drive.serialNum, {}, {}};
  }
  if (request.oprType == Request::kSources) return ListSources(answer.diskInfoList);
  if (request.oprType == Request::kDriveAlone) return BRFeatMsg::kDone;

  // RequestStop leaves this flag set. Without the reset, a stop meant for an earlier measurement
  // would turn this one into kFailed too.
  stopsMeasuring_ = false;
  const Owned<ICPLDisk> disk = DiskObject(Platform());
  const Error error = FindPref(*disk, request, answer);
  if (error != BRFeatMsg::kDone) return error;
  if (request.oprType == Request::kAllVolumes) return FillAutoBackupDetailsForAllVol(*disk, answer);
  return MeasureChosen(*disk, answer);
}

// One drive that can't be described fails the whole request, rather than being silently absent
// from the list.
BRFeatMsg::Error BACKUPFEAT::ListSources(BRFeatMsg::BASIC_DEVICE_INFO_LIST& drives) {
  for (const unsigned diskIndex : OtherDrives({drives.targetDrive.diskIndex})) {
    Drive drive;
    if (!SetBasicDeviceInfo(diskIndex, drive)) return BRFeatMsg::kFailed;
    drives.srcDriveList.push_back(drive);
  }
  return BRFeatMsg::kDone;
}

// For the selected volume, or the drive's current target. It also stores: a new target as the
// current one, and what was found in `described_`.
BRFeatMsg::Error BACKUPFEAT::FindPref(ICPLDisk& disk, const Request& request, BRFeatMsg& answer) {
  const Drive& drive = answer.diskInfoList.targetDrive;
  PATH_INFO selected{request.selVolDriveLetter, request.selVolDriveBookmark, ""};
  // Without a drive letter the GUID stays empty, and GetBackupPref then looks up the drive's
  // current target.
  if (!selected.path.empty()) disk.GetVolumeGUIDFromDriveLetter(selected.path, selected.volGuid);
  const bool isNewTarget = request.oprType == Request::kNewTarget;
  // Set before the lookup, because a volume without a stored preference returns early below and
  // GetBKPFolderInfo still has to measure against it. If a preference is found, its target
  // replaces this one.
  if (isNewTarget) described_.target = selected;

  Pref& pref = answer.backupPref;
  const auto found = prefs_.GetBackupPref(drive.serialNum, selected.volGuid, pref);
  if (found == BRPrefMgr::kUnreadable) LogNoPref();
  if (found != BRPrefMgr::kPref || pref.method == BACKUP_METHOD_NONE) return BRFeatMsg::kDone;

  // Reached only with a stored preference, so merely selecting a volume that has none doesn't
  // change the drive's current target.
  if (isNewTarget && !selected.volGuid.empty()) {
    prefs_.UpdateCurrentTarget(selected.volGuid, drive.serialNum);
  }
  const bool isUsable = GetValidPathFromPref(disk, pref);
  if (!isUsable && !ChangeTarget(disk, drive, pref)) return BRFeatMsg::kFailed;
  described_.target = pref.backupInfo.targetVolInfo;
  described_.mimeTypes = pref.backupInfo.backupFolderInfo.mimeTypes;
  return BRFeatMsg::kDone;
}

// To another volume of the drive that has taken backups, with all that is stored for it. Without
// one, none is the target.
bool BACKUPFEAT::ChangeTarget(ICPLDisk& disk, const Drive& drive, Pref& pref) {
  PATH_INFO& target = pref.backupInfo.targetVolInfo;
  target = SetValidTarget(disk, drive);
  if (target.path.empty()) return true;

  // A copy, because `target` refers into `pref`, which the next lookup fills and the failure path
  // clears.
  const PATH_INFO found = target;
  prefs_.UpdateCurrentTarget(found.volGuid, drive.serialNum);
  if (prefs_.GetBackupPref(drive.serialNum, found.volGuid, pref) == BRPrefMgr::kUnreadable) {
    LogNoPref();
    pref = {};
    return false;
  }
  GetValidPathFromPref(disk, pref);
  return true;
}

// Takes the first of the drive's devices whose GUID is among the known targets and which isn't
// locked. Otherwise the result has an empty path, which ChangeTarget reads as no target.
PATH_INFO BACKUPFEAT::SetValidTarget(ICPLDisk& disk, const Drive& drive) {
  const std::vector<std::string> known = prefs_.GetValidTargetVol(drive.serialNum);
  for (const std::string& device : drive.Devices()) {
    PATH_INFO volume{device, "", ""};
    if (!disk.GetVolumeGUIDFromDriveLetter(device, volume.volGuid)) continue;
    const bool isKnown = std::find(known.begin(), known.end(), volume.volGuid) != known.end();
    if (isKnown && !disk.IsVolumeLocked(tp_strutils::UTF8ToWide(device))) return volume;
  }
  return {};
}

BRFeatMsg::Error BACKUPFEAT::MeasureChosen(ICPLDisk& disk, BRFeatMsg& answer) {
  const BRCommon::BACKUP_INFO& chosen = answer.backupPref.backupInfo;
  const std::string& serialNumber = answer.diskInfoList.targetDrive.serialNum;
  const Error error =
      GetBackupFoldersSizeInfo(disk, serialNumber, chosen, answer.folderInfoForHome);
  if (error != BRFeatMsg::kTooManyFiles) return error;

  TP_LOG(kModule, Failure, "File Limit Reached");
  // GetBackupFoldersSizeInfo has emptied the list by now, so each chosen folder is entered by its
  // path alone. With three folders and the limit hit in the second, the first one's sizes are gone
  // too, and three entries without sizes go out with kTooManyFiles.
  for (const PATH_INFO& folder : chosen.backupFolderInfo.srcFolderList) {
    answer.folderInfoForHome.emplace_back().fileSizeInfo.selFolderPath = folder.path;
  }
  return error;
}

BRFeatMsg::Error BACKUPFEAT::FillAutoBackupDetailsForAllVol(ICPLDisk& disk, BRFeatMsg& answer) {
  const std::string& serialNumber = answer.diskInfoList.targetDrive.serialNum;
  for (Pref& pref : ChosenVolumes(disk, serialNumber)) {
    const bool isUsable = GetValidPathFromPref(disk, pref);
    const std::string device = pref.backupInfo.targetVolInfo.path;
    std::vector<BRFeatMsg::FOLDER_INFO> folders;
    // An unusable volume is no error: it still gets its entry in both maps, with an empty folder
    // list. A real error ends the loop, and the volumes measured before it stay in the answer.
    const Error error = isUsable
                            ? GetBackupFoldersSizeInfo(disk, serialNumber, pref.backupInfo, folders)
                            : BRFeatMsg::kDone;
    if (error == BRFeatMsg::kTooManyFiles) {
      TP_LOG(kModule, Failure, "File Limit Reached - AUTO BACKUP");
    }
    if (error != BRFeatMsg::kDone) return error;
    answer.folderInfoAllVolumes[device] = folders;
    answer.mimeTypesAllVolumes[device] = pref.backupInfo.backupFolderInfo.mimeTypes;
  }
  return BRFeatMsg::kDone;
}

// Those of the drive that are to take backups and are attached, also locked and read-only ones.
std::vector<BRCommon::BACKUP_PREF> BACKUPFEAT::ChosenVolumes(ICPLDisk& disk,
                                                             const std::string& serialNumber) {
  std::vector<Pref> chosen;
  for (const std::string& volume : prefs_.GetValidTargetVol(serialNumber)) {
    Pref pref;
    if (prefs_.GetBackupPref(serialNumber, volume, pref) != BRPrefMgr::kPref) continue;
    if (pref.backupInfo.backupFolderInfo.srcFolderList.empty()) continue;
    std::string device;
    disk.GetBSDName(volume, device);
    if (device.empty()) {
      TP_LOG(kModule, Failure,
             "Failed to fill auto backup details from preference for volume: " << volume);
      continue;
    }
    // A device name can change when a drive is attached again, so the name just found for the GUID
    // replaces the stored one.
    pref.backupInfo.targetVolInfo.path = device;
    pref.backupInfo.targetVolInfo.volGuid = volume;
    chosen.push_back(pref);
  }
  return chosen;
}

// Each question about a volume takes up to 30 ms, so it is asked once.
BRFeatMsg::Error BACKUPFEAT::GetBackupFoldersSizeInfo(
    ICPLDisk& disk, const std::string& serialNumber, const BRCommon::BACKUP_INFO& chosen,
    std::vector<BRFeatMsg::FOLDER_INFO>& folders) {
  std::vector<PATH_INFO> sources = chosen.backupFolderInfo.srcFolderList;
  // Done with no entries means that there was nothing to compare. GetBKPFolderInfo relies on the
  // empty list to notice that there is no target.
  if (sources.empty() || chosen.targetVolInfo.path.empty()) return BRFeatMsg::kDone;
  const std::optional<BackupTarget> target = FindTarget(disk, chosen.targetVolInfo);
  if (!target) return BRFeatMsg::kDone;
  const VolumeFolders copies(
      *target, prefs_.GetRestoreListForCurrentVolume(serialNumber, target->volumeGuid));
  TakeVolumesInPlace(disk, sources);
  std::map<std::string, bool> locked;
  for (const PATH_INFO& folder : sources) {
    // `isNew` is true only for the first folder with this GUID. Folders on volumes A, B and A ask
    // about locks twice; the third reuses the first answer.
    const auto [volume, isNew] = locked.try_emplace(folder.volGuid);
    if (isNew) volume->second = disk.IsVolumeLocked(tp_strutils::UTF8ToWide(folder.volGuid));

    BRFeatMsg::FOLDER_INFO& info = folders.emplace_back();
    info.fileSizeInfo.selFolderPath = folder.path;
    info.isSelFolderVolLocked = volume->second;
    // A locked folder stays in the list with its path and flag, but is not scanned.
    if (info.isSelFolderVolLocked) continue;
    if (!ScanFilesForHome(Platform(), *target, folder, copies.CopyOf(folder),
                          chosen.backupFolderInfo.mimeTypes, info.fileSizeInfo, stopsMeasuring_)) {
      folders.clear();
      return BRFeatMsg::kTooManyFiles;
    }
  }
  // The scans are handed the same flag. Once it is set the result is kFailed, though `folders`
  // keeps its entries.
  return stopsMeasuring_ ? BRFeatMsg::kFailed : BRFeatMsg::kDone;
}

// Measures a single folder by wrapping it as a choice of one, with the target and types that
// GetBRDiskInfo left in `described_`.
BRFeatMsg::Error BACKUPFEAT::GetBKPFolderInfo(const Request& request, BRFeatMsg& answer) {
  stopsMeasuring_ = false;
  const Owned<ICPLDisk> disk = DiskObject(Platform());
  BRCommon::BACKUP_INFO chosen;
  chosen.targetVolInfo = described_.target;
  chosen.backupFolderInfo.mimeTypes = described_.mimeTypes;
  if (described_.mimeTypes.empty()) chosen.backupFolderInfo.mimeTypes = {MIME_ALL};
  chosen.backupFolderInfo.srcFolderList = {{request.srcFolderPath, request.srcFolderBookmark, ""}};
  UpdateSourceVolumeGUID(*disk, chosen.backupFolderInfo);

  std::vector<BRFeatMsg::FOLDER_INFO> folders;
  const Error error = GetBackupFoldersSizeInfo(*disk, described_.serialNumber, chosen, folders);
  // An entry means the folder was handled against a target. An empty list with an error is the
  // file limit; an empty list without one means no target, and the plain scan below takes over.
  if (!folders.empty()) {
    answer.folderInfo = folders.front();
    return answer.folderInfo.isSelFolderVolLocked ? BRFeatMsg::kTooManyFiles : error;
  }
  if (error != BRFeatMsg::kDone) return error;
  // There is no target yet: all would be copied.
  answer.folderInfo.fileSizeInfo.selFolderPath = request.srcFolderPath;
  ScanFiles(Platform(), request.srcFolderPath, answer.folderInfo.fileSizeInfo, stopsMeasuring_);
  return stopsMeasuring_ ? BRFeatMsg::kFailed : BRFeatMsg::kDone;
}
