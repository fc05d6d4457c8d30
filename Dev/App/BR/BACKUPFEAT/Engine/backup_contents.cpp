#include "Dev/App/BR/BACKUPFEAT/Engine/backup_contents.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <iterator>

#include "Dev/App/BR/BACKUPFEAT/Engine/folder_comparison.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/volume_folders.h"
#include "Dev/Foun/texts.h"
#include "mac/host.h"

namespace fs = ghc::filesystem;

namespace {

constexpr int kDepthInHome = 4;  // "/", "Users", "ann", "Documents"
// The Finder shows them, though the folder around them is hidden.
constexpr const char* kCloudFolders[] = {"Library/Mobile Documents", "Library/CloudStorage"};

class Contents {
 public:
  Contents(ICPLDisk& disk, const BackupTarget& target) : disk_(disk), root_(target.root) {
    const fs::path library = mac::UserDirectory(mac::Directory::kLibrary).value_or("");
    homes_ = library.parent_path().parent_path();
    if (!IsOnOwnVolume(homes_)) depth_ = std::distance(homes_.begin(), homes_.end()) + 2;
  }

  // Adds the folder, or those in it. `depth` counts the names of its path.
  void Add(const fs::path& folder, long depth) {
    const bool isHidden = !disk_.IsPathEligible(tp_strutils::UTF8ToWide(folder));
    const bool isHome = folder.parent_path() == homes_;
    if (isHidden || (isHome && IsAnothers(folder))) return;
    for (const char* cloud : kCloudFolders) {
      if (isHome && OpenCopy(folder / cloud)) Offer(folder / cloud);
    }

    const FolderContainer copy = EntriesOf(folder);
    if (depth >= depth_ || !copy.files.empty() || copy.subfolders.empty()) return Offer(folder);
    for (const std::string& name : copy.subfolders) Add(folder / name, depth + 1);
  }

  FolderContainer EntriesOf(const fs::path& folder) const {
    const Folder copy = OpenCopy(folder);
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
  static bool IsAnothers(const fs::path& home) {
    struct stat state;
    return lstat(home.c_str(), &state) == 0 && state.st_uid != geteuid() && state.st_uid != 0;
  }

  ICPLDisk& disk_;
  const fs::path root_;
  fs::path homes_;
  long depth_ = kDepthInHome;
};

}  // namespace

std::vector<PATH_INFO> FoldersIn(ICPLDisk& disk, const BackupTarget& target) {
  Contents contents(disk, target);
  for (const std::string& name : contents.EntriesOf("/").subfolders) {
    if (name != "Volumes") contents.Add("/" + name, 2);
  }
  BRCommon::BACKUP_FOLDER_INFO found{{}, contents.folders};
  UpdateSourceVolumeGUID(disk, found);
  const std::vector<PATH_INFO> volumes = VolumeFolders(target, {}).Volumes();
  found.srcFolderList.insert(found.srcFolderList.end(), volumes.begin(), volumes.end());
  return found.srcFolderList;
}
