// Mounted volumes, as file calls would see them on a Mac, and flags of files.
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <memory>

#include "mac/disks.h"
#include "mac/disks/picture.h"
#include "mac/machine/machine.h"

namespace mac {
namespace {

using disks::Entry;
using disks::Picture;

bool KnowsOwners(const std::string& kind) { return kind == "apfs" || kind == "hfs"; }

StatFs Told(const Picture& now, const Entry& disk) {
  const disks::VolumeRow& volume = *disk.medium->volume;
  // The values fill StatFs by position. The last one says that owners are ignored, which holds for
  // msdos, exfat and ntfs whatever the volume's flags are.
  return {"/dev/" + disk.medium->name,
          disk.medium->MountPoint(),
          volume.kind,
          now.state.Total(volume),
          now.state.Free(volume),
          volume.IsReadOnly(),
          volume.Is("hidden"),
          volume.Is("noowners") || !KnowsOwners(volume.kind)};
}

std::vector<const Entry*> Mounted(const Picture& now) {
  std::vector<const Entry*> mounted;
  for (const Entry* disk : now.Media()) {
    if (!disk->medium->MountPoint().empty()) mounted.push_back(disk);
  }
  std::sort(mounted.begin(), mounted.end(), [](const Entry* a, const Entry* b) {
    auto place = [](const Entry* disk) {
      // False sorts before true, so "/" comes first even if it was mounted late: (false, 5) stands
      // before (true, 2). The others follow in the order of their mounting.
      return std::pair(disk->medium->MountPoint() != "/", disk->medium->volume->mounted);
    };
    return place(a) < place(b);
  });
  return mounted;
}

// Every path of the host that lies on no other volume is on the Data volume; only "/" itself is the
// system's. Null: no such path.
const Entry* VolumeAt(const Picture& now, const std::string& path) {
  std::unique_ptr<char, void (*)(void*)> resolved(realpath(path.c_str(), nullptr), std::free);
  if (!resolved) return nullptr;
  const std::string real = resolved.get();
  const Entry *best = nullptr, *system = nullptr;
  std::size_t length = 0;
  for (const Entry* disk : Mounted(now)) {
    const std::string mount = disk->medium->MountPoint();
    if (mount == "/") system = disk;
    // Only a fallback: `length` stays 0, so a volume that holds the path still replaces it below.
    if (disk->medium->volume->role == "Data" && !best) best = disk;
    // The longest mount point wins. For /Volumes/A/B/x, a volume at /Volumes/A/B (12 characters)
    // beats one at /Volumes/A (10), in whichever order they come.
    if (mount == "/" || !disk->medium->volume->Holds(real) || mount.size() < length) continue;
    best = disk;
    length = mount.size();
  }
  if (real == "/" || !best) best = system;
  // When realpath fails it has set errno itself; here the path exists but no mounted volume can
  // take it.
  if (!best) errno = ENOENT;
  return best;
}

}  // namespace

std::vector<StatFs> getmntinfo() {
  disks::PicturePtr now = disks::Now();
  std::vector<StatFs> volumes;
  for (const Entry* disk : Mounted(*now)) volumes.push_back(Told(*now, *disk));
  return volumes;
}

bool statfs(const std::string& path, StatFs& volume) {
  disks::PicturePtr now = disks::Now();
  const Entry* disk = VolumeAt(*now, path);
  if (disk) volume = Told(*now, *disk);
  return disk;
}

bool fstatfs(int descriptor, StatFs& volume) {
  // The link leads to the open file's path, so this fails for a descriptor without one, such as a
  // pipe.
  return statfs("/proc/self/fd/" + std::to_string(descriptor), volume);
}

int access(const std::string& path, int mode) {
  // The host's own rights decide first. The volume can then only take access away, and a path on
  // no mounted volume keeps the host's answer.
  if (::access(path.c_str(), mode) != 0) return -1;
  disks::PicturePtr now = disks::Now();
  const Entry* disk = VolumeAt(*now, path);
  if (!disk) return 0;
  const disks::VolumeRow& volume = *disk->medium->volume;
  const bool readOnly = (mode & W_OK) && volume.IsReadOnly();
  if (!readOnly && !volume.Is("inaccessible")) return 0;
  // Writing to a read-only volume gives EROFS even if the volume is inaccessible too.
  errno = readOnly ? EROFS : EACCES;
  return -1;
}

bool IsHidden(const std::string& path) {
  const std::size_t last =
      path.find_last_not_of('/');  // a folder may be named with a slash behind it
  // "/Volumes/A/" has its last other character at 9, so the first 10 are looked up. A path of
  // slashes alone gives npos, which wraps to 0 and looks up the empty string.
  return disks::Now()->hidden.count(path.substr(0, last + 1)) != 0;
}

int sync_volume_np(const std::string& mountPoint) {
  const std::vector<StatFs> volumes = getmntinfo();
  const auto mounted = [&](const StatFs& volume) { return volume.f_mntonname == mountPoint; };
  if (std::none_of(volumes.begin(), volumes.end(), mounted)) {
    errno = ENOENT;
    return -1;
  }
  if (machine::Fault("volume.sync", {mountPoint})) {
    errno = EIO;
    return -1;
  }
  machine::Record("sync", Value::dictionary({{"path", mountPoint}}));
  return 0;
}

int DropCache(int descriptor) {
  // Dirty pages are not dropped by POSIX_FADV_DONTNEED, so they are written out first. Length 0
  // means up to the end of the file.
  if (fdatasync(descriptor) != 0) return -1;
  const int error = posix_fadvise(descriptor, 0, 0, POSIX_FADV_DONTNEED);
  // posix_fadvise returns its error and leaves errno alone.
  if (error) errno = error;
  return error ? -1 : 0;
}

}  // namespace mac
