// Disks: what is asked of them often, and what their coming costs.
#include "mac/disks.h"

#include "bench.h"
#include "mac/control/control.h"
#include "tests/platform/host/objects.h"
#include "tests/support/machine.h"
#include "tests/support/programs.h"

namespace bench {
namespace {

// Times work on disks through closures: each function prepares what it needs and returns the call
// that is repeated. A call must therefore leave the machine fit for the next one, as detaching and
// then attaching does. The table ties each entry to a yardstick by name, and an entry with an
// empty second field is a yardstick itself.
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
    Macctl("detach flash");
    Macctl("attach flash");
  };
}

std::function<void()> DividedByItsProgram() {
  return [disk = DiskOf("usb-sata")] {
    Diskutil({"partitionDisk", disk, "MBR", "ExFAT", "NewVolume", "0b"});
  };
}

// As the product does it: it watches the drive meanwhile.
std::function<void()> DividedByThePlatform() {
  // The first four letters are dropped, so "disk3" gives 3; this happens once, outside the timed
  // call.
  const auto number = static_cast<unsigned char>(std::stoi(DiskOf("usb-sata").substr(4)));
  return [number] { DiskObject()->InitializeAndFormatDisk(number, 0); };
}

const Measurements kDisks = {
    {"diskutil partitionDisk", "", DividedByItsProgram},
    {"disk divided anew", "diskutil partitionDisk", DividedByThePlatform},
    {"disk and its description", "SQLite read", Description},
    {"hidden flag", "SQLite read", HiddenFlag},
    {"drive unplugged and back", "4 KiB pread", Replug},
};

}  // namespace
}  // namespace bench
