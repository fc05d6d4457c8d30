#include "Dev/CPL/HOSTOPS/disk_utility.h"

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/program_output.h"
#include "Dev/Foun/texts.h"
#include "mac/process.h"

namespace {

// The disk that is asked about: "disk4", also for "/dev/disk4s1". Empty for questions about all.
std::string DiskOf(const std::vector<std::string>& arguments) {
  for (const std::string& argument : arguments) {
    const size_t name = argument.rfind('/') + 1;
    if (argument.compare(name, 4, "disk") != 0) continue;
    return argument.substr(name, argument.find_first_not_of("0123456789", name + 4) - name);
  }
  return "";
}

}  // namespace

std::optional<std::string> runDiskUtil(const std::vector<std::string>& arguments) {
  const std::string what = "diskutil " + DiskOf(arguments);
  const auto ask = [&] { return ProgramOutput("/usr/sbin/diskutil", arguments, what); };
  auto output = ask();
  if (!output) output = ask();  // now and then it fails for no reason of the disk's
  const bool readable = output && (output->empty() || !tp_strutils::UTF8ToWide(*output).empty());
  if (!readable) return {};
  return tp_strutils::TrimStr(*output);
}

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
    return minor >= 13 && minor <= 15 ? static_cast<eCPLOSVersion>(minor - 13) : macOSOther;
  }
  return major >= 11 && major <= 15 ? static_cast<eCPLOSVersion>(major - 11 + macOS11) : macOSOther;
}
