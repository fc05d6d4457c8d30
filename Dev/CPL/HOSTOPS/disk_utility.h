// The system's disk utility, and what the commands given to it depend on.

#pragma once

#include <optional>
#include <string>
#include <vector>

// Asks it something. The trimmed output; none when it twice could not be started, failed or answered
// no UTF-8 text, or when it hangs. A dying disk lets it hang: others are asked about all the same.
// Callers log the failure in their own words.
std::optional<std::string> runDiskUtil(const std::vector<std::string>& arguments);

// "disk4"
inline std::string DiskName(unsigned long number) { return "disk" + std::to_string(number); }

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
