// What only reporting programs know of the computer: board, firmware, expansion and memory slots.
//
// There are two: the system's profiler, and on Intel processors the SMBIOS dumper `dmidecode`,
// which lies beside the product's libraries and may be missing. A program that fails or takes more
// than a minute costs what it would have told.

#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Dev/BL/SYSINFO/host_record.h"

// Any thread may call; nothing changes after the construction.
class SysInfoParser {
 public:
  SysInfoParser();

  const std::optional<std::string>& CpuVendor() const { return cpuVendor_; }

  // The readers write manufacturer and version of the board, vendor and version of the firmware,
  // and add the slots to their list.
  void GetMotherboardInfo(MOTHERBOARD_INFO* board) const;
  void GetBIOSInfo(DMI_INFO* firmware) const;
  void GetSystemslotInfo(std::vector<SYSTEMSLOT_INFO>* slots) const;
  void GetMemoryslotInfo(std::vector<MEMORYSLOT_INFO>* slots) const;

  // Runs the profiler, and answers its report; empty when it failed. The other `ExecuteCommand`
  // runs the dumper.
  static std::string ExecuteCommand(const std::vector<std::string>& arguments);

  // Blocks of a plain report end in an empty line, and hold lines such as "Size: 8 GB". Those with
  // any of these keys, with the values of these keys alone. Anything may stand before a key: the
  // line "Upgradeable Memory: Yes" is one of "Memory", too.
  using Block = std::map<std::string, std::string>;
  static std::vector<Block> ParseSysInfoValues(const std::string& report,
                                               const std::vector<std::string>& keys);

  // Runs the dumper, and answers what it tells about `type`: the sections under a heading that
  // contains `heading`, with all values of each key.
  using Section = std::map<std::string, std::vector<std::string>>;
  static std::vector<Section> ExecuteCommand(const std::string& type, const std::string& heading);

 private:
  bool IsIntel() const { return cpuVendor_ == "GenuineIntel"; }

  std::optional<std::string> cpuVendor_;
};
