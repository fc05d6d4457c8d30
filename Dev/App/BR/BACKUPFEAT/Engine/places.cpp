#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <map>
#include <mutex>
#include <stdexcept>

#include "Dev/App/BR/BACKUPFEAT/Engine/trees.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/texts.h"
#include "mac/process.h"

namespace fs = ghc::filesystem;
using OSAL::SystemUtilsImplMac;
using tp_strutils::UTF8ToWide;

namespace {

constexpr char kVolumes[] = "/Volumes/";

// Asks each question once: an answer may take 30 ms.
template <class Ask>
auto OnceEach(Ask ask) {
  return [ask, known = std::map<std::string, std::string>()](const std::string& key) mutable {
    const auto [answer, isNew] = known.try_emplace(key);
    if (isNew) answer->second = ask(key);
    return answer->second;
  };
}

std::string MountPointOf(ICPLDisk& disk, const std::string& volumeGuid) {
  std::string mountPoint;
  disk.GetDriveLetterFromVolumeGUID(mountPoint, volumeGuid);
  return mountPoint;
}

std::string UuidOf(ICPLDisk& disk, const std::string& mountPoint) {
  std::string uuid;
  if (!mountPoint.empty()) disk.GetVolumeGUIDFromDriveLetter(mountPoint, uuid);
  return uuid;
}

// Asked once in the life of the process, as soon as there is an answer.
std::string HostUuid() {
  static std::mutex mutex;
  static std::string known;
  std::lock_guard lock(mutex);
  if (!known.empty()) return known;
  std::wstring uuid;
  SystemUtilsImplMac::GetHostUUID(uuid);
  return known = tp_strutils::WideToUTF8(uuid);
}

fs::path OwnRoot(const BackupTarget& target, const std::string& host) {
  return target.topFolder / ("Backup_" + host + "_" + mac::NSUserName());
}

// For whatever the others need to make there; nobody can rename what isn't his.
void ShareWithAll(const Folder& folder) {
  constexpr mode_t kShared = S_ISVTX | 0777;
  struct stat state;
  const bool isShared =
      fstat(folder.descriptor(), &state) == 0 && (state.st_mode & 07777) == kShared;
  if (!isShared && IsOwn(folder)) fchmod(folder.descriptor(), kShared);
}

// The UUID of the volume that is mounted where a folder's own one, which isn't attached, once was.
std::string VolumeInPlaceOf(ICPLDisk& disk, const PATH_INFO& folder) {
  if (!IsOnOwnVolume(folder.path) || folder.volGuid.empty()) return "";
  std::string device;
  disk.GetBSDName(folder.volGuid, device);
  return device.empty() ? UuidOf(disk, VolumeRoot(folder.path)) : "";
}

}  // namespace

bool IsOwn(const Folder& folder) {
  struct stat state;
  return folder && fstat(folder.descriptor(), &state) == 0 && state.st_uid == geteuid();
}

Owned<ICPLDisk> DiskObject(const ICPLManager& platform) {
  Owned<ICPLDisk> disk = Make<ICPLDisk>(platform);
  if (!disk) throw std::runtime_error("Instance of object creation failed");
  return disk;
}

std::optional<BackupTarget> FindTarget(ICPLDisk& disk, const PATH_INFO& volume) {
  BackupTarget target{volume.path, volume.volGuid, {}, {}, {}};
  if (target.volumeGuid.empty()) {
    disk.GetVolumeGUIDFromDriveLetter(target.device, target.volumeGuid);
  } else {
    target.device.clear();
    disk.GetBSDName(target.volumeGuid, target.device);
  }
  target.mountPoint = disk.GetMountPointFromVolString(target.device);
  const std::string host = HostUuid();
  if (target.mountPoint.empty() || host.empty()) return {};

  target.topFolder = target.mountPoint / "Orvenda_Talveron_Backup";
  const fs::path own = OwnRoot(target, host);
  const bool hasOwn = IsOwn(OpenFolder(Tree::kCopies, own));
  target.root = hasOwn ? own : target.topFolder / ("Backup_" + host);
  return target;
}

bool MakeBackupRoot(BackupTarget& target) {
  const Folder volume(target.mountPoint);
  if (!volume) return false;
  const Folder top = MakeFolder(Tree::kCopies, volume, target.topFolder.filename());
  if (!top) return false;
  ShareWithAll(top);
  const Folder root = MakeFolder(Tree::kCopies, top, target.root.filename());
  if (root && faccessat(root.descriptor(), ".", W_OK | X_OK, 0) == 0) return true;

  target.root = OwnRoot(target, HostUuid());
  const Folder own = MakeFolder(Tree::kCopies, top, target.root.filename());
  if (!own || IsOwn(own)) return static_cast<bool>(own);
  errno = EACCES;
  return false;
}

fs::path GetBackupDestPath(const fs::path& source, const fs::path& root) {
  return root.native() + source.native();
}

eFOLDER_RELATION GetFolderRelation(const fs::path& first, const fs::path& second) {
  if (first.empty() || second.empty()) return first == second ? FR_SAME : FR_UNRELATED;
  std::error_code gone, alsoGone;
  const fs::path one = fs::canonical(first, gone), other = fs::canonical(second, alsoGone);
  if (gone || alsoGone) return FR_UNRELATED;
  const auto [inOne, inOther] = std::mismatch(one.begin(), one.end(), other.begin(), other.end());
  if (inOne == one.end()) return inOther == other.end() ? FR_SAME : FR_CONTAINS;
  return inOther == other.end() ? FR_INSIDE : FR_UNRELATED;
}

bool IsWholePath(const std::string& folder) {
  const fs::path path = folder;
  return path.is_absolute() && path.lexically_normal().native() == folder;
}

bool IsBelow(const fs::path& path, const fs::path& folder) {
  return std::mismatch(path.begin(), path.end(), folder.begin(), folder.end()).second ==
         folder.end();
}

bool IsOnOwnVolume(const std::string& path) { return path.rfind(kVolumes, 0) == 0; }

fs::path VolumeRoot(const std::string& path) {
  return IsOnOwnVolume(path) ? path.substr(0, path.find('/', sizeof kVolumes - 1)) : "/";
}

fs::path Existing(fs::path folder) {
  std::error_code unreadable;
  while (folder.has_relative_path() && !fs::exists(folder, unreadable)) {
    folder = folder.parent_path();
  }
  return folder;
}

bool IsMissing(const std::string& folder) {
  fs::path nearest = folder;
  std::error_code unreadable;
  while (nearest.has_relative_path() &&
         fs::symlink_status(nearest, unreadable).type() == fs::file_type::not_found) {
    nearest = nearest.parent_path();
  }
  return !IsOnOwnVolume(folder) && nearest != folder && fs::exists(nearest, unreadable);
}

bool IsStillMounted(ICPLDisk& disk, const std::string& volumeGuid, const fs::path& path) {
  if (volumeGuid.empty() || !IsOnOwnVolume(path)) return true;
  const std::string now = MountPointOf(disk, volumeGuid);
  // /Volumes has a link to the start-up disk, too.
  return now == VolumeRoot(path) || (!now.empty() && !IsOnOwnVolume(now));
}

bool Covers(ICPLDisk& disk, const PATH_INFO& outer, const PATH_INFO& inner) {
  const fs::path top = outer.path;
  fs::path folder = inner.path;
  if (outer.volGuid != inner.volGuid) return false;
  while (folder != top) {
    const bool isSeen = folder.has_relative_path() && folder != kSystemFolder &&
                        disk.IsPathEligible(UTF8ToWide(folder));
    if (!isSeen) return false;
    folder = folder.parent_path();
  }
  return true;
}

void UpdateSourceVolumeGUID(ICPLDisk& disk, BRCommon::BACKUP_FOLDER_INFO& folders) {
  auto uuidOf = OnceEach([&](const std::string& mountPoint) { return UuidOf(disk, mountPoint); });
  for (PATH_INFO& folder : folders.srcFolderList) {
    if (IsOnOwnVolume(folder.path) && !folder.volGuid.empty()) continue;
    const std::string uuid = uuidOf(disk.GetMountPointFromFolderPath(Existing(folder.path)));
    if (!uuid.empty()) folder.volGuid = uuid;
  }
}

std::vector<PATH_INFO> FollowVolumes(ICPLDisk& disk, std::vector<PATH_INFO>& folders) {
  auto mountPointOf =
      OnceEach([&](const std::string& volumeGuid) { return MountPointOf(disk, volumeGuid); });
  const auto isGone = [&](PATH_INFO& folder) {
    if (folder.path.empty()) return false;
    if (IsOnOwnVolume(folder.path) && !folder.volGuid.empty()) {
      const std::string mountPoint = mountPointOf(folder.volGuid);
      if (mountPoint.empty() && disk.IsVolumeLocked(UTF8ToWide(folder.volGuid))) return false;
      // The disk utility may just have had no answer.
      const fs::path place = VolumeRoot(folder.path);
      if (mountPoint.empty() && disk.GetMountPointFromFolderPath(place) != place) return true;
      if (IsOnOwnVolume(mountPoint)) {
        folder.path = disk.ReplaceMountPoint(folder.path, mountPoint).string();
      }
    }
    std::error_code unreadable;
    return fs::status(folder.path, unreadable).type() == fs::file_type::not_found;
  };
  std::vector<PATH_INFO> there, gone;
  for (const PATH_INFO& folder : folders) {
    PATH_INFO now = folder;
    const bool hasGone = isGone(now);
    (hasGone ? gone : there).push_back(hasGone ? folder : now);
  }
  folders = there;
  return gone;
}

void TakeVolumesInPlace(ICPLDisk& disk, std::vector<PATH_INFO>& folders) {
  for (PATH_INFO& folder : folders) {
    const std::string inPlace = VolumeInPlaceOf(disk, folder);
    if (!inPlace.empty()) folder.volGuid = inPlace;
  }
}

bool GetValidPathFromPref(ICPLDisk& disk, BRCommon::BACKUP_PREF& pref) {
  std::vector<PATH_INFO>& folders = pref.backupInfo.backupFolderInfo.srcFolderList;
  if (folders.empty()) return true;

  PATH_INFO& target = pref.backupInfo.targetVolInfo;
  std::string device;
  disk.GetBSDName(target.volGuid, device);
  const bool isUsable = !disk.GetMountPointFromVolString(device).empty() &&
                        !disk.IsReadOnlyMountPoint(UTF8ToWide(device)) &&
                        !disk.IsVolumeLocked(UTF8ToWide(device));
  if (!isUsable) return false;
  target.path = device;
  FollowVolumes(disk, folders);
  return true;
}
