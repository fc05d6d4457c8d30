/*
 * Checks and lookups that the disk operations build on: one text test, one step down the registry,
 * and the macOS version as a value whose order lets a table of commands choose by "up to this
 * version".
 */
#include "Dev/CPL/HOSTOPS/disk_utility.h"

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/Foun/logger.h"
#include "mac/process.h"

bool IsDiskIdentifier(const std::string& text) { return !text.empty() && text.front() != '-'; }

mac::io_service_t CPLDiskImplMac::_GetServiceFromRegistry(const mac::io_service_t& entry,
                                                          const char* className) {
  mac::io_iterator_t children = mac::IORegistryEntryGetChildIterator(entry);
  if (!children) {
    TP_LOG(kDiskModule, Failure, L"Failed to get disk child iterator");
    return {};
  }
  while (const mac::io_service_t child = mac::IOIteratorNext(children)) {
    if (mac::IOObjectConformsTo(child, className)) return child;
  }
  return {};
}

eCPLOSVersion CPLDiskImplMac::_GetMacOSVersion() {
  const std::string version = mac::ShellOutput("sw_vers -productVersion").value_or("");
  const int major = std::stoi(version.substr(0, 2));
  if (major == 10) {
    const int minor = std::stoi(version.substr(3, 2));
    // "10.14.6" gives minor 14 and so 1, macOS10_14. "10.9.5" is cut to "9.", read as 9, and gives
    // macOSOther.
    return minor >= 13 && minor <= 15 ? static_cast<eCPLOSVersion>(minor - 13) : macOSOther;
  }
  // "13.4" gives 13 - 11 + 3 = 5, macOS13.
  return major >= 11 && major <= 15 ? static_cast<eCPLOSVersion>(major - 11 + macOS11) : macOSOther;
}
