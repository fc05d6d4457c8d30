#include "Dev/CPL/HOSTOPS/changed_disk.h"

#include "Dev/CPL/HOSTOPS/disk_utility.h"
#include "mac/process.h"

namespace {

mac::io_service_t EntryOf(unsigned int diskNumber) {
  return mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(DiskName(diskNumber)));
}

}  // namespace

ChangedDisk::ChangedDisk(unsigned int number) : number_(number), entry_(EntryOf(number)) {}

bool ChangedDisk::IsThere() const { return entry_ && EntryOf(number_) == entry_; }

bool ChangedDisk::Holds(const std::string& bsdName) const {
  std::vector<mac::io_service_t> above = {entry_};
  while (!above.empty()) {
    mac::io_iterator_t children = mac::IORegistryEntryGetChildIterator(above.back());
    above.pop_back();
    if (!children) continue;
    while (const mac::io_service_t child = mac::IOIteratorNext(children)) {
      if (mac::IOObjectConformsTo(child, "AppleAPFSVolume")) continue;
      const mac::Value name = mac::IORegistryEntryCreateCFProperty(child, "BSD Name");
      if (name.exists() && name.asString() == bsdName) return true;
      above.push_back(child);
    }
  }
  return false;
}

std::optional<int> ChangedDisk::StatusOf(const Command& command) const {
  mac::NSTask task;
  task.launchPath = "/usr/sbin/diskutil";
  task.arguments = command;
  if (!IsThere() || !task.launch()) return {};
  task.waitUntilExit();
  return task.terminationStatus();
}
