/*
 * Finds the backups on a volume and lists what can be restored from one of them. BackupsOn looks
 * for this Mac's backup first, and goes through the others in the top folder only when that one
 * lacks the user's home. FoldersIn walks a backup from its root down with Contents, which stops at
 * a depth derived from where the homes lie, and then adds whole volumes.
 */
#include "Dev/App/BR/BACKUPFEAT/Engine/backup_contents.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <iterator>
#include <map>

#include "Dev/App/BR/BACKUPFEAT/Engine/folder_comparison.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/volume_folders.h"
#include "Dev/Foun/texts.h"
#include "mac/host.h"

namespace fs = ghc::filesystem;

namespace {

constexpr int kDepthInHome = 4;  // "/", "Users", "ann", "Documents"
// The Finder shows them, though the folder around them is hidden.
constexpr const char* kCloudFolders[] = {"Library/Mobile Documents", "Library/CloudStorage"};

fs::path Home() {
  return fs::path(mac::UserDirectory(mac::Directory::kLibrary).value_or("")).parent_path();
}

class Contents {
 public:
  Contents(ICPLDisk& disk, const BackupTarget& target, bool isOfThisMac)
      : disk_(disk), root_(target.root), isOfThisMac_(isOfThisMac), homes_(Home().parent_path()) {
    // The names above a home, plus the home, plus one folder in it: "/Users" has 2 names and gives
    // 4, "/home/staff" has 3 and gives 5.
    if (!IsOnOwnVolume(homes_)) depth_ = std::distance(homes_.begin(), homes_.end()) + 2;
  }

  // Adds the folder, or those in it. `depth` counts the names of its path.
  void Add(const fs::path& folder, long depth) {
    const bool isHidden = !disk_.IsPathEligible(tp_strutils::UTF8ToWide(folder));
    const bool isHome = folder.parent_path() == homes_;
    if (isHidden || (isHome && IsAnothers(folder))) return;
    // The walk ends above them, so they are offered as soon as their home is reached.
    for (const char* cloud : kCloudFolders) {
      if (isHome && OpenCopy(folder / cloud)) Offer(folder / cloud);
    }

    const FolderContainer copy = EntriesOf(folder);
    // "/Users" comes with depth 2, "ann" with 3 and "Documents" with 4, where it is offered. A
    // file directly in "ann" makes that the offer, as its subfolders alone would leave the file
    // out. A folder without entries is offered itself.
    if (depth >= depth_ || !copy.files.empty() || copy.subfolders.empty()) return Offer(folder);
    for (const std::string& name : copy.subfolders) Add(folder / name, depth + 1);
  }

  FolderContainer EntriesOf(const fs::path& folder) const {
    const Folder copy = OpenCopy(folder);
    // Joined as text: an absolute path appended with "/" would replace the root.
    return copy ? FolderContainer(disk_, Tree::kCopies, copy, root_.string() + folder.string())
                : FolderContainer();
  }

  std::vector<PATH_INFO> folders;

 private:
  Folder OpenCopy(const fs::path& folder) const {
    return OpenFolder(Tree::kCopies, root_.string() + folder.string());
  }
  void Offer(const fs::path& folder) { folders.push_back({folder, "", ""}); }

  // What belongs to the system is for all.
  bool IsAnothers(const fs::path& home) const {
    struct stat state;
    // A home that isn't here is offered from this Mac's own backup, but not from another's, where
    // its owner can't be told.
    if (lstat(home.c_str(), &state) != 0) return !isOfThisMac_;
    return state.st_uid != geteuid() && state.st_uid != 0;
  }

  ICPLDisk& disk_;
  const fs::path root_;
  const bool isOfThisMac_;
  const fs::path homes_;
  long depth_ = kDepthInHome;
};

// Whether this user has made a copy of his home there: whose a copy is tells who made it.
bool HoldsHome(const fs::path& root) {
  return IsOwn(OpenFolder(Tree::kCopies, GetBackupDestPath(Home(), root)));
}

// When files were last copied to it.
FileTime DateOf(const Folder& root) {
  struct stat records;
  const bool hasRecords = root && StateOf(Tree::kCopies, root, "TalBRDB", records);
  // Without records the date is the clock's zero, so such a backup loses to a dated one.
  return hasRecords ? TimeOf(records.st_mtim) : FileTime();
}

}  // namespace

std::vector<Backup> BackupsOn(ICPLDisk& disk, const PATH_INFO& volume) {
  const std::optional<BackupTarget> own = FindTarget(disk, volume);
  if (!own) return {};
  std::vector<Backup> backups = {{*own, true}};
  const Folder all = OpenFolder(Tree::kCopies, own->topFolder);
  if (!all || HoldsHome(own->root)) return backups;

  std::map<FileTime, fs::path> others;
  // This Mac's own root can't be added here, as it has just failed the same test.
  for (const std::string& name : all.List()) {
    const fs::path root = own->topFolder / name;
    if (HoldsHome(root)) others[DateOf(all.Inner(name))] = root;
  }
  if (others.empty()) return backups;
  // The copy keeps all that is known of the volume; only the root changes.
  backups.push_back({*own, false});
  backups.back().target.root = others.rbegin()->second;
  return backups;
}

std::vector<PATH_INFO> FoldersIn(ICPLDisk& disk, const BackupTarget& target, bool isOfThisMac) {
  Contents contents(disk, target, isOfThisMac);
  for (const std::string& name : contents.EntriesOf("/").subfolders) {
    if (name != "Volumes" && "/" + name != kSystemFolder) contents.Add("/" + name, 2);
  }
  BRCommon::BACKUP_FOLDER_INFO found{{}, contents.folders};
  UpdateSourceVolumeGUID(disk, found);
  const std::vector<PATH_INFO> volumes = VolumeFolders(target, {}).Volumes();
  found.srcFolderList.insert(found.srcFolderList.end(), volumes.begin(), volumes.end());
  return found.srcFolderList;
}
