#include "mac/disks/mounting.h"

#include <cstring>
#include <filesystem>

#include "mac/disks/folders.h"
#include "mac/machine/agenda.h"

namespace mac::disks {
namespace fs = std::filesystem;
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
  for (const VolumeRow& other : state.volumes) taken = taken || other.mount == fixed;
  return taken ? FreeMountPoint(state, volume.name) : fixed;
}

void MountAll(const std::vector<std::string>& uuids) {
  if (uuids.empty()) return;
  Edit([&](State& state) {
    std::int64_t last = 0;
    for (const VolumeRow& volume : state.volumes) last = std::max(last, volume.mounted);
    for (const std::string& uuid : uuids) {
      VolumeRow& volume = *state.Volume(uuid);
      volume.mount = MountPointFor(state, volume);
      volume.mounted = ++last;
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

const machine::Work kMountLate("volumes mount", [](const Value& due) {
  const std::string drive = due["drive"].asString();
  const DriveRow* row = Now()->state.Drive(drive);
  if (row && row->arrivals == due["arrivals"].asInt()) MountNow(drive, nullptr);
});

bool LinkLeadsBelow(const fs::path& link, const std::string& path) {
  std::error_code gone;
  const std::string target = fs::read_symlink(link, gone);
  return target.compare(0, path.size(), path) == 0 &&
         (target.size() == path.size() || target[path.size()] == '/');
}

}  // namespace

void MountByItself(const std::string& drive, const State* before) {
  if (auto late = machine::Fault("arrival.mount", {drive})) {
    const std::int64_t arrivals = Now()->state.Drive(drive)->arrivals;
    machine::Later(machine::Seconds(*late), "volumes mount",
                   Value::dictionary({{"drive", drive}, {"arrivals", arrivals}}));
  } else {
    MountNow(drive, before);
  }
}

bool MountVolume(const Entry& disk) {
  const Medium& medium = *disk.medium;
  if (!medium.MountPoint().empty()) return true;
  if (!medium.Mounts() || medium.volume->Is("locked")) return false;
  if (machine::Fault("volume.mount", {medium.name})) return false;
  const std::string uuid = medium.volume->uuid;
  MountAll({uuid});
  return Now()->MediumOf(uuid) && !Now()->MediumOf(uuid)->medium->MountPoint().empty();
}

void UnmountVolumes(const std::vector<std::string>& uuids) {
  Edit([&](State& state) {
    for (const std::string& uuid : uuids) state.Volume(uuid)->mount.clear();
  });
}

bool PathInUse(const std::string& path) {
  std::error_code gone;
  for (const auto& process : fs::directory_iterator("/proc", gone)) {
    if (!std::isdigit(static_cast<unsigned char>(process.path().filename().c_str()[0]))) continue;
    if (LinkLeadsBelow(process.path() / "cwd", path)) return true;
    for (const auto& file : fs::directory_iterator(process.path() / "fd", gone)) {
      if (LinkLeadsBelow(file.path(), path)) return true;
    }
  }
  return false;
}

bool VolumeInUse(const VolumeRow& volume) {
  if (volume.mount.empty()) return false;
  return volume.Is("busy") || PathInUse(volume.MountPoint());
}

}  // namespace mac::disks
