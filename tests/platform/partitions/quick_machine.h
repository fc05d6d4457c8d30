// A machine on which pauses take no time, with a drive to change: usb-sata, disk2.

#pragma once

#include "mac/disks/layout.h"
#include "tests/platform/host/objects.h"
#include "tests/support/disk_layouts.h"
#include "tests/support/programs.h"

constexpr uint64_t kMiB = 1 << 20, kWhole = 8192 * kMiB;
constexpr int kDisk = 2;

struct QuickMachine : mac::control::TestMachine {
  explicit QuickMachine(const std::string& version = "14.5.0",
                        const std::vector<std::string>& drives = {"usb-sata"})
      : TestMachine(drives) {
    mac::control::SetClockSpeed(1000);
    Macctl("set os.version " + version);
  }
};

// A volume of disk2 as the user picks it: an APFS container by its own disk.
inline std::string Picked(const std::string& name) {
  for (const mac::disks::Disk& part : mac::disks::PartsOf("disk2")) {
    if (part.volume && part.volume->name == name) return part.name;
    if (part.container.empty()) continue;
    for (const mac::disks::Disk& volume : mac::disks::PartsOf(part.container)) {
      if (volume.volume->name == name) return part.container;
    }
  }
  ADD_FAILURE() << "no volume " << name;
  return "";
}

inline size_t PromptCount() { return Macctl("show prompts").size(); }
