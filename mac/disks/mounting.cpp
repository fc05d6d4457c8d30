/*
 * Mounts and unmounts volumes by editing the recorded state: a volume's row holds its mount point,
 * or an empty string. Volumes are picked from the current picture, then MountAll writes them
 * together in one Edit, which saves the state and announces the changes. A fault can refuse a
 * single volume, or put off a whole drive, whose volumes then mount as later work. OpenFiles
 * stands apart: it reads the host's /proc once, when constructed, to learn what processes hold
 * below /Volumes.
 */
#include "mac/disks/mounting.h"

#include <dirent.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "mac/disks/folders.h"
#include "mac/disks/stay.h"
#include "mac/process/table.h"

namespace mac::disks {
namespace {

constexpr const char* kSystemOnly[] = {"Preboot", "Recovery", "VM"};

bool MountsByItself(const Medium& disk) {
  if (!disk.Mounts() || !disk.MountPoint().empty() || disk.volume->Is("locked")) return false;
  for (const char* role : kSystemOnly) {
    if (disk.volume->role == role) return false;
  }
  return disk.content != content::kEfi;
}

std::string MountPointFor(const State& state, const VolumeRow& volume) {
  const std::string fixed = volume.role == "System" ? "/"
                            : volume.role == "Data" ? "root/System/Volumes/Data"
                                                    : "";
  bool taken = fixed.empty();
  // A fixed place goes to the first volume that asks. A second System volume finds "/" taken and
  // gets a free mount point made from its name, as does a volume with neither role.
  for (const VolumeRow& other : state.volumes) taken = taken || other.mount == fixed;
  return taken ? FreeMountPoint(state, volume.name) : fixed;
}

void MountAll(const std::vector<std::string>& uuids, Access access = Access::Full) {
  if (uuids.empty()) return;
  Edit([&](State& state) {
    std::int64_t last = 0;
    // New mounts are numbered above the highest number in the state: if that is 7, two volumes get
    // 8 and 9, which keeps the order of `uuids` when mounts are sorted.
    for (const VolumeRow& volume : state.volumes) last = std::max(last, volume.mounted);
    for (const std::string& uuid : uuids) {
      VolumeRow& volume = *state.Volume(uuid);
      volume.mount = MountPointFor(state, volume);
      volume.mounted = ++last;
      // The flag may remain from an earlier mount, as UnmountVolumes clears only the mount point.
      volume.flags.erase(kMountedReadOnly);
      if (access == Access::ReadOnly) volume.flags.insert(kMountedReadOnly);
    }
  });
}

void MountNow(const std::string& drive, const State* before) {
  std::vector<std::string> uuids;
  PicturePtr now = Now();
  for (const Entry* disk : now->Media()) {
    if (disk->drive != drive || !MountsByItself(*disk->medium)) continue;
    if (before && before->Volume(disk->medium->volume->uuid)) continue;
    if (!machine::Fault("volume.mount", {disk->medium->name})) {
      uuids.push_back(disk->medium->volume->uuid);
    }
  }
  MountAll(uuids);
}

// The name must match the one that MountByItself gives to LaterFor. No earlier state reaches this
// work, so it mounts whatever qualifies on the drive by then, not only new volumes.
const WorkFor kMountLate("volumes mount",
                         [](const std::string& drive, const Value&) { MountNow(drive, nullptr); });

// Where a link of /proc leads, when that is below /Volumes.
void AddTarget(const std::string& link, std::vector<std::string>& paths) {
  char target[4096];
  const ssize_t length = readlink(link.c_str(), target, sizeof target);
  // readlink writes no closing zero, so the length is passed on. More than 9 excludes "/Volumes/"
  // itself, and also the -1 of a failed call.
  if (length > 9 && std::memcmp(target, "/Volumes/", 9) == 0) paths.emplace_back(target, length);
}

std::vector<std::string> Names(const std::string& folder) {
  std::vector<std::string> names;
  std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(folder.c_str()), closedir);
  while (const dirent* entry = open ? readdir(open.get()) : nullptr) {
    if (entry->d_name[0] != '.') names.push_back(entry->d_name);
  }
  return names;
}

}  // namespace

void MountByItself(const std::string& drive, const State* before) {
  if (auto late = machine::Fault("arrival.mount", {drive})) {
    LaterFor(drive, machine::Seconds(*late), "volumes mount");
  } else {
    MountNow(drive, before);
  }
}

bool MountVolume(const Entry& disk, Access access) {
  const Medium& medium = *disk.medium;
  if (!medium.MountPoint().empty()) return true;
  if (!medium.Mounts() || medium.volume->Is("locked")) return false;
  if (machine::Fault("volume.mount", {medium.name})) return false;
  const std::string uuid = medium.volume->uuid;
  MountAll({uuid}, access);
  // `disk` belongs to a picture from before the edit, so the outcome is looked up in a new one.
  PicturePtr now = Now();
  const Entry* mounted = now->MediumOf(uuid);
  return mounted && !mounted->medium->MountPoint().empty();
}

void UnmountVolumes(const std::vector<std::string>& uuids) {
  Edit([&](State& state) {
    for (const std::string& uuid : uuids) {
      if (VolumeRow* volume = state.Volume(uuid)) volume->mount.clear();
    }
  });
}

OpenFiles::OpenFiles() {
  for (pid_t process : process::HostProcesses()) {
    const std::string folder = "/proc/" + std::to_string(process) + "/";
    AddTarget(folder + "cwd", paths_);
    for (const std::string& file : Names(folder + "fd")) AddTarget(folder + "fd/" + file, paths_);
  }
}

bool OpenFiles::On(const VolumeRow& volume) const {
  if (volume.mount.empty()) return false;
  if (!volume.HasFolder() || volume.Is("busy")) return true;  // the Mac itself runs from it
  return std::any_of(paths_.begin(), paths_.end(),
                     [&](const std::string& path) { return volume.Holds(path); });
}

}  // namespace mac::disks
