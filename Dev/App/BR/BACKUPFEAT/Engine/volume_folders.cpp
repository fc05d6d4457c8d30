#include "Dev/App/BR/BACKUPFEAT/Engine/volume_folders.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <iterator>
#include <sstream>

#include "Dev/Foun/whole_file.h"

namespace fs = ghc::filesystem;

namespace {

// One UUID a line.
constexpr char kOwnersFile[] = ".volume";
// A folder gets its owner before it gets its name.
constexpr char kUnnamed[] = ".new";

constexpr int kPlaceOfName = 2;  // "/", "Volumes", "Photos"

std::string NameOf(const fs::path& path) {
  return std::distance(path.begin(), path.end()) > kPlaceOfName
             ? std::next(path.begin(), kPlaceOfName)->string()
             : "";
}

std::string MountPoint(const std::string& name) { return "/Volumes/" + name; }

bool Exists(const fs::path& path) {
  struct stat state;
  return lstat(path.c_str(), &state) == 0;
}

}  // namespace

VolumeFolders::VolumeFolders(const BackupTarget& target,
                             const std::vector<BRCommon::RESTORE_INFO>& restoreList)
    : root_(target.root), folders_(target.root / "Volumes"), restoreList_(restoreList) {}

VolumeFolders::Owners VolumeFolders::OwnersOf(const std::string& name) const {
  Owners owners;
  if (const auto marked = ReadWholeFile(folders_ / name / kOwnersFile)) {
    std::istringstream lines(*marked);
    for (std::string uuid; std::getline(lines, uuid);) owners.insert(uuid);
    return owners;
  }
  if (!Exists(folders_ / name)) return owners;
  for (const BRCommon::RESTORE_INFO& entry : restoreList_) {
    const PATH_INFO& folder = entry.srcPathInfo;
    if (IsOnOwnVolume(folder.path) && NameOf(folder.path) == name) owners.insert(folder.volGuid);
  }
  return owners;
}

std::vector<std::string> VolumeFolders::Names() const {
  std::vector<std::string> names;
  std::error_code missing;
  for (const fs::directory_entry& folder : fs::directory_iterator(folders_, missing)) {
    const std::string name = folder.path().filename();
    if (name.front() != '.') names.push_back(name);
  }
  std::sort(names.begin(), names.end());
  return names;
}

// The one under this name, the one that nobody else shares, or any.
std::string VolumeFolders::FolderOf(const std::string& volumeGuid, const std::string& name) const {
  if (OwnersOf(name).count(volumeGuid)) return name;
  std::string shared;
  for (const std::string& each : Names()) {
    const Owners owners = OwnersOf(each);
    if (owners == Owners{volumeGuid}) return each;
    if (shared.empty() && owners.count(volumeGuid)) shared = each;
  }
  return shared;
}

fs::path VolumeFolders::CopyOf(const PATH_INFO& folder) const {
  if (!IsOnOwnVolume(folder.path)) return GetBackupDestPath(folder.path, root_);
  const std::string name = NameOf(folder.path), own = FolderOf(folder.volGuid, name);
  if (own.empty()) return {};
  return (folders_ / own).native() + folder.path.substr(MountPoint(name).size());
}

bool VolumeFolders::MakeOwn(const PATH_INFO& folder, const Follow& follow) {
  if (!IsOnOwnVolume(folder.path)) return true;
  const std::string name = NameOf(folder.path);
  const Owners own = {folder.volGuid};
  if (mkdir(folders_.c_str(), 0777) != 0 && errno != EEXIST) return false;

  if (OwnersOf(name) == own) return Mark(folders_ / name, own);
  const std::vector<std::string> names = Names();
  const auto earlier = std::find_if(names.begin(), names.end(),
                                    [&](const std::string& each) { return OwnersOf(each) == own; });
  if (Exists(folders_ / name) && !MoveAside(name, follow)) return false;
  if (earlier != names.end()) return Rename(*earlier, name, follow);

  const fs::path unnamed = folders_ / kUnnamed;
  return (mkdir(unnamed.c_str(), 0777) == 0 || errno == EEXIST) && Mark(unnamed, own) &&
         rename(unnamed.c_str(), (folders_ / name).c_str()) == 0;
}

bool VolumeFolders::Mark(const fs::path& folder, const Owners& owners) const {
  std::string lines;
  for (const std::string& uuid : owners) lines += uuid + "\n";
  const fs::path file = folder / kOwnersFile;
  return ReadWholeFile(file) == lines || ReplaceFile(file, lines);
}

bool VolumeFolders::MoveAside(const std::string& name, const Follow& follow) const {
  int number = 1;
  while (Exists(folders_ / (name + " " + std::to_string(number)))) ++number;
  return Rename(name, name + " " + std::to_string(number), follow);
}

bool VolumeFolders::Rename(const std::string& from, const std::string& to,
                           const Follow& follow) const {
  const Owners owners = OwnersOf(from);
  if (!Mark(folders_ / from, owners)) return false;
  for (const std::string& uuid : owners) follow(uuid, MountPoint(from), MountPoint(to));
  return rename((folders_ / from).c_str(), (folders_ / to).c_str()) == 0;
}
