#include "Dev/Foun/vital_disks.h"

#include <string>

#include "Dev/Foun/user_data.h"
#include "mac/disks.h"

namespace {

mac::Value Named(const std::string& bsdName) { return mac::IOBSDNameMatching(bsdName); }

// The volume on which a file lies, or would lie: "disk1s5".
std::string VolumeOf(ghc::filesystem::path path) {
  mac::StatFs volume;
  while (!mac::statfs(path.string(), volume)) {
    if (!path.has_relative_path()) return "";
    path = path.parent_path();
  }
  return volume.f_mntfromname.substr(volume.f_mntfromname.rfind('/') + 1);
}

// What must stay for the volume's sake. An APFS volume needs all of its container, which has an
// entry on each drive that it lies on. False: the registry doesn't answer.
bool FindMediaOf(const std::string& volume, mac::io_iterator_t& media) {
  const std::string whole = volume.substr(0, volume.find('s', sizeof "disk" - 1));
  const bool isInContainer =
      mac::IOObjectConformsTo(mac::IOServiceGetMatchingService(Named(whole)), "AppleAPFSMedia");
  return mac::IOServiceGetMatchingServices(Named(isInContainer ? whole : volume), media) ==
         mac::kIOReturnSuccess;
}

bool Holds(const mac::io_service_t& medium, mac::io_service_t entry) {
  while (entry && entry != medium) entry = mac::IORegistryEntryGetParentEntry(entry);
  return bool(entry);
}

}  // namespace

bool IsVital(const mac::io_service_t& medium) {
  for (const ghc::filesystem::path& place : {ghc::filesystem::path("/"), UserDataFolder()}) {
    mac::io_iterator_t media;
    if (!FindMediaOf(VolumeOf(place), media)) return true;
    while (const mac::io_service_t entry = media ? mac::IOIteratorNext(media) : mac::io_service_t())
      if (Holds(medium, entry)) return true;
  }
  return false;
}

bool IsVitalDisk(unsigned number) {
  return IsVital(mac::IOServiceGetMatchingService(Named("disk" + std::to_string(number))));
}
