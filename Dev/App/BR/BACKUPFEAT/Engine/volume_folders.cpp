/*
 * Gives every volume below /Volumes a folder of its own in the backup and finds it again under
 * whatever name it is mounted. A mark inside the folder decides who owns it; the restore list is
 * asked only where no mark can be read. CopyOf and Volumes just look, while MakeOwn renames and
 * marks, and so has to come before copying. No owners are cached: each call reads the marks again
 * and so sees earlier renames. ExcludeBackups uses the same marks to find copies of the target on
 * other volumes.
 */
#include "Dev/App/BR/BACKUPFEAT/Engine/volume_folders.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <iterator>
#include <optional>
#include <sstream>

#include "Dev/App/BR/BACKUPFEAT/Engine/unfinished_file.h"

namespace fs = ghc::filesystem;

namespace {

// One UUID a line.
constexpr char kOwnersFile[] = ".volume";
constexpr size_t kLongest = 1 << 16;
// A folder gets its owner before it gets its name.
constexpr char kUnnamed[] = ".new";

constexpr int kPlaceOfName = 2;  // "/", "Volumes", "Photos"

// "/Volumes/Photos/2020" gives "Photos". "/Volumes" has just two parts and gives "", as there is
// no third one to step to.
std::string NameOf(const fs::path& path) {
  return std::distance(path.begin(), path.end()) > kPlaceOfName
             ? std::next(path.begin(), kPlaceOfName)->string()
             : "";
}

std::string MountPoint(const std::string& name) { return "/Volumes/" + name; }

bool Exists(const Folder& folders, const std::string& name) {
  struct stat state;
  return StateOf(Tree::kCopies, folders, name, state);
}

// In their order, without hidden ones.
std::vector<std::string> Names(const Folder& folders) {
  std::vector<std::string> names = folders ? folders.List() : std::vector<std::string>();
  // This drops kUnnamed as well: a folder that was left before it got its name isn't taken for
  // anybody's.
  names.erase(std::remove_if(names.begin(), names.end(),
                             [](const std::string& name) { return name.front() == '.'; }),
              names.end());
  std::sort(names.begin(), names.end());
  return names;
}

// Nothing means that the mark can't be opened or read. An empty text is a mark that names nobody,
// and OwnersOf treats the two differently.
std::optional<std::string> Mark(const Folder& folder) {
  const Descriptor file = OpenFile(Tree::kCopies, folder, kOwnersFile);
  std::string lines(kLongest, 0);
  const ssize_t length = file ? read(file.number(), lines.data(), lines.size()) : -1;
  if (length < 0) return {};
  lines.resize(static_cast<size_t>(length));
  return lines;
}

bool SetMark(const Folder& folder, const std::set<std::string>& owners) {
  std::string lines;
  for (const std::string& uuid : owners) lines += uuid + "\n";
  // A missing mark differs even from an empty text, so a folder without owners still gets a mark.
  if (!folder || Mark(folder) == lines) return static_cast<bool>(folder);
  UnfinishedFile file(folder, 0644);
  // The lines must be on the disk before the file takes the mark's name. A cut in between leaves
  // the earlier mark, not half of a new one.
  const bool isSet =
      file &&
      write(file.number(), lines.data(), lines.size()) == static_cast<ssize_t>(lines.size()) &&
      fsync(file.number()) == 0 && file.Close() &&
      RenameOver(Tree::kCopies, folder, file.name(), kOwnersFile);
  if (isSet) file.Keep();
  return isSet;
}

// Where another volume has copies of this one, and of no other, in whosever backups.
std::vector<fs::path> CopiesOf(const BackupTarget& volume, const fs::path& otherMountPoint) {
  std::vector<fs::path> copies;
  if (volume.volumeGuid.empty()) return copies;  // as of any other without one
  const fs::path backups = otherMountPoint / volume.topFolder.filename();
  for (const std::string& root : Names(OpenFolder(Tree::kCopies, backups))) {
    const fs::path volumes = backups / root / "Volumes";
    const Folder folders = OpenFolder(Tree::kCopies, volumes);
    for (const std::string& name : Names(folders)) {
      const Folder folder = folders.Inner(name);
      // The whole mark is compared, so a folder shared by two volumes, with two lines, doesn't
      // count.
      if (folder && Mark(folder) == volume.volumeGuid + "\n") copies.push_back(volumes / name);
    }
  }
  return copies;
}

}  // namespace

void ExcludeBackups(FolderComparison& comparison, const BackupTarget& target,
                    const fs::path& folder) {
  comparison.Exclude(target.topFolder);
  comparison.Exclude("/Volumes");
  if (folder == "/") comparison.Exclude(kSystemFolder);
  for (const fs::path& copy : CopiesOf(target, VolumeRoot(folder))) {
    const fs::path backups = copy / target.topFolder.filename();
    // When the chosen folder is itself such a backup folder, excluding it would leave out the very
    // thing to be searched.
    if (backups != folder) comparison.Exclude(backups);
  }
}

VolumeFolders::VolumeFolders(const BackupTarget& target,
                             const std::vector<BRCommon::RESTORE_INFO>& restoreList)
    : root_(target.root), folders_(target.root / "Volumes"), restoreList_(restoreList) {}

VolumeFolders::Owners VolumeFolders::OwnersOf(const Folder& folders,
                                              const std::string& name) const {
  Owners owners;
  const Folder folder = folders.Inner(name);
  if (!folder) return owners;
  // An empty mark ends the search for owners, too. Otherwise entries of the restore list that
  // happen to have this name would claim the folder.
  if (const auto marked = Mark(folder)) {
    std::istringstream lines(*marked);
    for (std::string uuid; std::getline(lines, uuid);) owners.insert(uuid);
    return owners;
  }
  for (const BRCommon::RESTORE_INFO& entry : restoreList_) {
    const PATH_INFO& listed = entry.srcPathInfo;
    if (IsOnOwnVolume(listed.path) && NameOf(listed.path) == name) owners.insert(listed.volGuid);
  }
  return owners;
}

// The one under this name, the one that nobody else shares, or any.
std::string VolumeFolders::FolderOf(const std::string& volumeGuid, const std::string& name) const {
  const Folder folders = OpenFolder(Tree::kCopies, folders_);
  if (!folders) return "";
  if (OwnersOf(folders, name).count(volumeGuid)) return name;
  std::string shared;
  for (const std::string& each : Names(folders)) {
    const Owners owners = OwnersOf(folders, each);
    if (owners == Owners{volumeGuid}) return each;
    // Only a fallback: with "Cards" shared and "Trip" this volume's alone, "Cards" is met first,
    // but "Trip" is returned.
    if (shared.empty() && owners.count(volumeGuid)) shared = each;
  }
  return shared;
}

fs::path VolumeFolders::CopyOf(const PATH_INFO& folder) const {
  if (!IsOnOwnVolume(folder.path)) return GetBackupDestPath(folder.path, root_);
  const std::string name = NameOf(folder.path), own = FolderOf(folder.volGuid, name);
  if (own.empty()) return {};
  // Joined as text, since the rest begins with "/" and the path operator would take it for a new
  // absolute path. "/Volumes/Photos 1/2020" kept in "Photos" becomes ".../Volumes/Photos/2020";
  // for the volume itself the rest is empty.
  return (folders_ / own).native() + folder.path.substr(MountPoint(name).size());
}

std::vector<PATH_INFO> VolumeFolders::Volumes() const {
  std::vector<PATH_INFO> volumes;
  const Folder folders = OpenFolder(Tree::kCopies, folders_);
  for (const std::string& name : Names(folders)) {
    if (!folders.Inner(name)) continue;
    Owners owners = OwnersOf(folders, name);
    // Without this a folder that has no known owner would be missing from the result. One with
    // several owners is listed once for each.
    if (owners.empty()) owners.insert("");
    for (const std::string& uuid : owners) volumes.push_back({MountPoint(name), "", uuid});
  }
  return volumes;
}

bool VolumeFolders::MakeOwn(const PATH_INFO& folder, const Follow& follow) {
  if (!IsOnOwnVolume(folder.path)) return true;
  const std::string name = NameOf(folder.path);
  const Owners own = {folder.volGuid};
  const Folder root = OpenFolder(Tree::kCopies, root_);
  const Folder folders =
      root ? MakeFolder(Tree::kCopies, root, folders_.filename()) : Folder(Descriptor());
  if (!folders) return false;

  // The ownership may so far rest on the restore list alone; the mark makes it last.
  if (OwnersOf(folders, name) == own) return SetMark(folders.Inner(name), own);
  const std::vector<std::string> names = Names(folders);
  // Only a folder that is this volume's alone is moved in. One that it shares stays with the
  // others, and the volume begins a new one.
  const auto earlier = std::find_if(names.begin(), names.end(), [&](const std::string& each) {
    return OwnersOf(folders, each) == own;
  });
  // Say "Photos" is another's and "Photos 1" is this volume's. The other's moves to "Photos 2",
  // because "Photos 1" is still taken, and then "Photos 1" becomes "Photos".
  if (!MakeWay(folders, name, follow)) return false;
  if (earlier != names.end()) return Rename(folders, *earlier, name, follow);
  return SetMark(MakeFolder(Tree::kCopies, folders, kUnnamed), own) &&
         RenameToFree(folders, kUnnamed, name);
}

// What others have under this name gets a free one.
bool VolumeFolders::MakeWay(const Folder& folders, const std::string& name,
                            const Follow& follow) const {
  if (!Exists(folders, name)) return true;
  // What can't be opened as a folder has no mark to carry along and no owners to tell.
  if (!folders.Inner(name)) return MoveAside(folders, name);
  int number = 1;
  while (Exists(folders, name + " " + std::to_string(number))) ++number;
  return Rename(folders, name, name + " " + std::to_string(number), follow);
}

bool VolumeFolders::Rename(const Folder& folders, const std::string& from, const std::string& to,
                           const Follow& follow) const {
  const Owners owners = OwnersOf(folders, from);
  // An unmarked folder is known by its name in the restore list, and restoreList_ is a copy that
  // keeps the old name. Without the mark its owners would be lost with the move.
  if (!SetMark(folders.Inner(from), owners)) return false;
  for (const std::string& uuid : owners) follow(uuid, MountPoint(from), MountPoint(to));
  return RenameToFree(folders, from, to);
}
