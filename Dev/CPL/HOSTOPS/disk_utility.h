// What commands to the system's disk utility depend on.

#pragma once

#include <string>

// Whether a text from outside may stand where the disk utility expects a disk or a volume, and
// isn't empty or an option.
bool IsDiskIdentifier(const std::string& text);

// By this the partition commands choose their forms.
enum eCPLOSVersion {
  macOS10_13 = 0,
  macOS10_14 = 1,
  macOS10_15 = 2,
  macOS11 = 3,
  macOS12 = 4,
  macOS13 = 5,
  macOS14 = 6,
  macOS15 = 7,
  macOSOther = 20,
};
