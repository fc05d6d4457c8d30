#include "Dev/App/DIS/DIAGFEAT/volumes.h"

#include <algorithm>

#include "Dev/App/DIS/DIAGFEAT/test_file.h"
#include "Dev/Foun/texts.h"

namespace {

using Volume = IDIComm::VOLUME_INFO;

// The volumes of a container stand in its place.
std::vector<Volume> Flat(const std::vector<Volume>& volumes) {
  std::vector<Volume> flat;
  for (const Volume& volume : volumes) {
    if (volume.containedVolumes.empty()) {
      flat.push_back(volume);
    } else {
      flat.insert(flat.end(), volume.containedVolumes.begin(), volume.containedVolumes.end());
    }
  }
  return flat;
}

uint64_t FreeSpace(ICPLDisk& disk, const Volume& volume) {
  unsigned long long size = 0, free = 0;
  return disk.GetDiskSpace(volume.volumeLetter, &size, &free) ? free : volume.freeSize;
}

}  // namespace

UsableVolumes FindVolume(ICPLDisk& disk, const std::vector<Volume>& volumes, bool mayWrite) {
  UsableVolumes usable;
  const std::vector<Volume> all = Flat(volumes);
  usable.areAllLocked = !all.empty() && std::all_of(all.begin(), all.end(), [](const auto& volume) {
    return volume.encryptionState == CPLVOL_LOCKED;
  });
  for (const Volume& volume : all) {
    const std::wstring& name = volume.volumeLetter;
    if (!disk.IsVolEligibleForDIS(name, volume.fileSystem)) continue;
    usable.areThere = true;
    if (mayWrite) {
      RemoveLostTestFiles(disk.GetMountPointFromVolString(tp_strutils::WideToMB(name)));
    }
    if (FreeSpace(disk, volume) < kTestFileSize) continue;
    usable.chosen = name;
    break;
  }
  return usable;
}

bool HasVolume(ICPLDisk& disk, unsigned char diskNumber, const std::wstring& name) {
  std::vector<CPLVolumeInfo> volumes;
  disk.GetDiskVolumeList(volumes, diskNumber, true, false);
  const auto isIt = [&](const CPLVolumeInfo& volume) { return volume.bsdName == name; };
  return std::any_of(volumes.begin(), volumes.end(), [&](const CPLVolumeInfo& volume) {
    const auto& inside = volume.apfsVolumes;
    return isIt(volume) || std::any_of(inside.begin(), inside.end(), isIt);
  });
}
