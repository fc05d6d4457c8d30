#include "outside/drivelogic/volumes.h"

#include <algorithm>

#include "mac/host.h"

namespace {

std::string DeviceOf(const mac::StatFs& volume) {
  constexpr char kFolder[] = "/dev/";
  return volume.f_mntfromname.substr(sizeof kFolder - 1);
}

// The system's own volume can't be changed, and holds nothing of the user's.
bool IsSealed(const mac::StatFs& volume) { return volume.f_mntonname == "/" && volume.readOnly; }

// The user's home folder: it needn't lie below the mount point of its volume.
std::string HomeOn(const mac::StatFs& volume) {
  const auto library = mac::UserDirectory(mac::Directory::kLibrary);
  if (!library) return "";
  const std::string home = library->substr(0, library->rfind('/'));
  mac::StatFs itsVolume;
  const bool isHere =
      mac::statfs(home, itsVolume) && itsVolume.f_mntfromname == volume.f_mntfromname;
  return isHere ? home : "";
}

}  // namespace

Place FindPlace(const std::string& device) {
  const mac::DASessionRef session = mac::DASessionCreate();
  const auto idOf = [](const mac::DADiskRef& disk) {
    return mac::IORegistryEntryGetRegistryEntryID(mac::DADiskCopyIOMedia(disk));
  };

  const mac::DADiskRef named = mac::DADiskCreateFromBSDName(session, device);
  if (!named) return {};
  Place place{device, idOf(named), {}};
  for (const mac::StatFs& volume : mac::getmntinfo()) {
    if (IsSealed(volume)) continue;
    const std::string itsDevice = DeviceOf(volume);
    const mac::DADiskRef disk = mac::DADiskCreateFromBSDName(session, itsDevice);
    if (!disk) continue;  // it leaves at this moment
    if (itsDevice != device && mac::DADiskGetBSDName(mac::DADiskCopyWholeDisk(disk)) != device) {
      continue;
    }
    place.volumes.push_back({itsDevice, idOf(disk), volume.f_mntonname, HomeOn(volume)});
  }
  return place;
}

Place PlaceOfPath(const std::string& path) {
  mac::StatFs volume;
  return mac::statfs(path, volume) ? FindPlace(DeviceOf(volume)) : Place();
}

bool Place::IsThere() const {
  const Place now = FindPlace(device);
  return now.id == id && std::all_of(volumes.begin(), volumes.end(), [&](const Volume& before) {
           return std::any_of(now.volumes.begin(), now.volumes.end(), [&](const Volume& volume) {
             return volume.id == before.id && volume.mountPoint == before.mountPoint;
           });
         });
}

mac::StatFs VolumeOf(const Folder& folder) {
  mac::StatFs volume{};
  mac::fstatfs(folder.descriptor(), volume);
  return volume;
}
