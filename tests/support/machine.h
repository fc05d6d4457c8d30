// A Mac of the test's own, on which this program is the service.

#pragma once

#include <string>
#include <vector>

#include "Dev/Foun/ProductData/maker.h"
#include "mac/process.h"
#include "tests/support/macctl.h"
#include "tests/support/pages.h"

namespace control = mac::control;

// The kernel drivers, by their classes.
inline constexpr char kUsbDriver[] = "com_orvenda_driver_Talveron";
inline constexpr char kThunderboltDriver[] = "com_orvenda_driverX_Talveron";

// They take requests from the service alone.
inline void BecomeTheService() {
  control::SetIdentity(product::kSigningTeam, product::kServiceIdentifier);
}

// With these drives. The first thing that a test makes.
struct ServiceOn {
  explicit ServiceOn(const std::vector<std::string>& drives) : machine(drives) {
    BecomeTheService();
  }
  control::TestMachine machine;
};

// Portable drives and cards are looked for only while it runs.
inline void StartDesktopApplication() {
  control::AddProcess(mac::NSUserName(),
                      "/Applications/OrvendaTalveron.app/Contents/MacOS/OrvendaTalveron");
}

// "disk4".
inline std::string DiskOf(const std::string& drive) {
  for (const mac::Value& row : Macctl("show drives").items()) {
    if (row["name"].asString() == drive) return row["disk"].asString();
  }
  return "";
}

// What it shows of its content.
inline std::vector<std::string> VolumesOf(const std::string& drive) {
  std::vector<std::string> volumes;
  for (const mac::Value& disk : Macctl("show disks").items()) {
    if (disk["drive"].asString() == drive && disk["volume"].exists()) {
      volumes.push_back(disk["volume"].asString());
    }
  }
  return volumes;
}

// "disk4s1"; empty when no volume has this name.
inline std::string DeviceOfVolume(const std::string& volume) {
  for (const mac::Value& disk : Macctl("show disks").items()) {
    if (disk["volume"].asString() == volume) return disk["name"].asString();
  }
  return "";
}

// The commands that it has been sent, as hexadecimal digits.
inline std::vector<std::string> SentTo(const std::string& drive) {
  std::vector<std::string> blocks;
  for (const mac::Value& row : Macctl("trace " + drive).items()) {
    blocks.push_back(row["command"].asString());
  }
  return blocks;
}

// Switches a fault on: its words, then more of them.
inline void Fault(std::vector<std::string> words, const std::vector<std::string>& more = {}) {
  words.insert(words.begin(), "fault");
  words.insert(words.end(), more.begin(), more.end());
  control::Run(words);
}
