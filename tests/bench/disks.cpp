#include "mac/registry.h"

#include "bench.h"
#include "mac/control/control.h"
#include "mac/disks.h"

namespace bench {
namespace {

std::function<void()> Match() {
  return [matching = mac::IOServiceMatching("IOMedia")] {
    mac::io_iterator_t found;
    mac::IOServiceGetMatchingServices(matching, found);
  };
}

std::function<void()> Property() {
  return [disk = mac::IOServiceGetMatchingService(mac::IOBSDNameMatching("disk3"))] {
    mac::IORegistryEntryCreateCFProperty(disk, "Size");
  };
}

std::function<void()> Description() {
  return [] {
    mac::DADiskCopyDescription(mac::DADiskCreateFromBSDName(mac::DASessionCreate(), "disk3s1"));
  };
}

std::function<void()> HiddenFlag() {
  return [] { mac::IsHidden("/Volumes/Portable/file"); };
}

std::function<void()> Replug() {
  return [] {
    mac::control::Run({"detach", "flash"});
    mac::control::Run({"attach", "flash"});
  };
}

const Measurements kRegistry = {
    {"services matched by class", "SQLite read", Match},
    {"registry property", "SQLite read", Property},
    {"disk and its description", "SQLite read", Description},
    {"hidden flag", "SQLite read", HiddenFlag},
    {"drive unplugged and back", "4 KiB pread", Replug},
};

}  // namespace
}  // namespace bench
