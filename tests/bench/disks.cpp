// Disks: what is asked of them often, and what their coming costs.
#include "mac/disks.h"

#include "bench.h"
#include "mac/control/control.h"
#include "tests/support/macctl.h"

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
    Macctl("detach flash");
    Macctl("attach flash");
  };
}

const Measurements kDisks = {
    {"disk and its description", "SQLite read", Description},
    {"hidden flag", "SQLite read", HiddenFlag},
    {"drive unplugged and back", "4 KiB pread", Replug},
};

}  // namespace
}  // namespace bench
