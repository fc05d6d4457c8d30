#include "Dev/Foun/vital_disks.h"

#include <algorithm>
#include <string>
#include <vector>

#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/user_data.h"
#include "mac/disks.h"

namespace {

// What a file lies on, or would lie on: "/dev/disk1s5", or "//server/homes". Empty: nobody knows.
std::string SourceOf(ghc::filesystem::path path) {
  mac::StatFs volume;
  while (!mac::statfs(path.string(), volume)) {
    if (!path.has_relative_path()) return "";
    path = path.parent_path();
  }
  return volume.f_mntfromname;
}

bool IsOnServer(const std::string& source) {
  return !source.empty() && source.rfind("/dev/", 0) != 0;
}

// What must stay for the volume's sake. An APFS volume needs all of its container, which has an
// entry on each drive that it lies on. Empty: the registry doesn't find it now.
std::vector<mac::io_service_t> MediaOf(const std::string& source) {
  const std::string volume = source.substr(source.rfind('/') + 1);
  const std::string whole = volume.substr(0, volume.find('s', sizeof "disk" - 1));
  const mac::io_service_t disk = DiskNamed(whole);
  if (!disk) return {};
  const bool isInContainer = mac::IOObjectConformsTo(disk, "AppleAPFSMedia");
  mac::io_iterator_t found;
  mac::IOServiceGetMatchingServices(mac::IOBSDNameMatching(isInContainer ? whole : volume), found);
  std::vector<mac::io_service_t> media;
  while (const mac::io_service_t entry = mac::IOIteratorNext(found)) media.push_back(entry);
  return media;
}

bool MayHold(const mac::io_service_t& medium, const std::string& source) {
  const std::vector<mac::io_service_t> media = MediaOf(source);
  const auto isMedium = [&](const mac::io_service_t& entry) { return entry == medium; };
  const auto isHeld = [&](const mac::io_service_t& entry) {
    return bool(Nearest(entry, isMedium));
  };
  return media.empty() || std::any_of(media.begin(), media.end(), isHeld);
}

}  // namespace

bool IsVital(const mac::io_service_t& medium) {
  const std::string home = SourceOf(UserDataFolder());
  return !medium || MayHold(medium, SourceOf("/")) || (!IsOnServer(home) && MayHold(medium, home));
}

bool IsVitalDisk(unsigned number) { return IsVital(DiskNamed(DiskName(number))); }
