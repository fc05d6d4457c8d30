// Disks: what is asked of them often, and what their coming costs.
#include "mac/disks.h"

#include "bench.h"
#include "mac/control/control.h"

namespace bench {
namespace {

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

const Measurements kDisks = {
    {"disk and its description", "SQLite read", Description},
    {"hidden flag", "SQLite read", HiddenFlag},
    {"drive unplugged and back", "4 KiB pread", Replug},
};

}  // namespace
}  // namespace bench
