// Where backups lie.
//
//   /Volumes/Store/Orvenda_Talveron_Backup/Backup_<host UUID>/Users/ann/Documents
//   |mount point   |top folder              |root             |the folder's own path
//
// A user who may not write to the root of another one has "Backup_<host UUID>_<his name>".
//
// The folder of a volume below /Volumes is a case of its own: volume_folders.h.
//
// Each call asks the host afresh, which takes up to 30 ms a question.

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Dev/App/BR/BRC/br_common.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/folder.h"

// Neither backed up nor restored with "/": it is read-only, and shows all users' files once more.
// Folders in it may be chosen themselves.
inline constexpr char kSystemFolder[] = "/System";

// A volume that takes backups, as it is attached now.
struct BackupTarget {
  std::string device;                                 // "disk4s1"
  std::string volumeGuid;                             // its key in the preferences
  ghc::filesystem::path mountPoint, topFolder, root;  // the last two may not exist yet
};

// By its UUID, or by its device when `volume` has none. None: not attached, or not mounted.
std::optional<BackupTarget> FindTarget(ICPLDisk& disk, const PATH_INFO& volume);

// Makes top folder and root, which may be another one then. Never makes the mount point: without
// the volume, that would be a folder of the start-up disk. False: errno.
bool MakeBackupRoot(BackupTarget& target);

// The root with the whole source path behind it.
ghc::filesystem::path GetBackupDestPath(const ghc::filesystem::path& source,
                                        const ghc::filesystem::path& root);

enum eFOLDER_RELATION : uint8_t {
  FR_SAME = 0,
  FR_CONTAINS = 1,   // the first one contains the second
  FR_INSIDE = 2,     // it lies inside the second
  FR_UNRELATED = 3,  // also when one of them doesn't exist
};
eFOLDER_RELATION GetFolderRelation(const ghc::filesystem::path& first,
                                   const ghc::filesystem::path& second);

// Whether the folder is there and belongs to this user.
bool IsOwn(const Folder& folder);

// Whether a folder may be backed up: an absolute path in its shortest form, without "..", "." and
// "//". The copy of any other might lie in the place of somebody else's. Commands refuse them.
bool IsWholePath(const std::string& folder);

// Whether the path is that of the folder, or of something inside, going by their names alone.
bool IsBelow(const ghc::filesystem::path& path, const ghc::filesystem::path& folder);

// Whether it lies on a volume of its own below /Volumes; others are on the start-up disk.
bool IsOnOwnVolume(const std::string& path);

// Its mount point, or "/".
ghc::filesystem::path VolumeRoot(const std::string& path);

// The folder itself, or the nearest one above it that is there.
ghc::filesystem::path Existing(ghc::filesystem::path folder);

// Whether a folder of the start-up disk was deleted or renamed. What lies behind a link that leads
// nowhere is on a disk that is away.
bool IsMissing(const std::string& folder);

// Whether a path below /Volumes still leads to the volume with this UUID, if one is known. Another
// one of the same name may have come in its place.
bool IsStillMounted(ICPLDisk& disk, const std::string& volumeGuid,
                    const ghc::filesystem::path& path);

// Whether a backup of `outer` has all that one of `inner` has. Hidden folders are only backed up
// when they are chosen themselves.
bool Covers(ICPLDisk& disk, const PATH_INFO& outer, const PATH_INFO& inner);

// Fills in the UUIDs of the volumes on which the chosen folders lie. One below /Volumes keeps the
// UUID that it has: another volume may be mounted there by now.
void UpdateSourceVolumeGUID(ICPLDisk& disk, BRCommon::BACKUP_FOLDER_INFO& folders);

// Brings the chosen folders to where their volumes are mounted now. Taken out, and given back, are
// those whose volume isn't attached, unless another one is mounted in its place, and those that
// have been deleted. Folders of locked volumes stay.
std::vector<PATH_INFO> FollowVolumes(ICPLDisk& disk, std::vector<PATH_INFO>& folders);

// A camera that formats a card makes another volume of it. So what is mounted in place of a chosen
// volume is backed up, under its own UUID. Never store that: the chosen one may come back.
void TakeVolumesInPlace(ICPLDisk& disk, std::vector<PATH_INFO>& folders);

// Does so for a stored preference, and finds its target; without chosen folders all stays as it
// was. False: the target isn't attached, or is locked or read-only.
bool GetValidPathFromPref(ICPLDisk& disk, BRCommon::BACKUP_PREF& pref);

// Throws when the platform layer has none to give.
Owned<ICPLDisk> DiskObject(const ICPLManager& platform);
