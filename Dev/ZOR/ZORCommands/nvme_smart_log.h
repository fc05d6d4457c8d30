// The SMART / Health Information log of an NVMe drive, and the maker's extension of it, cut into
// named attributes. nvme_smart_table.h grades them.

#pragma once

#include <cstdint>
#include <vector>

// One attribute. Bytes that the log doesn't have are missing from `raw`.
struct NVMeSmartHealthInfo {
  NVMeSmartHealthInfo(uint32_t last, uint32_t first, const char* name)
      : name(name), first(first), last(last) {}

  const char* name;  // lives as long as the program
  uint32_t first;    // offsets in the log, both inclusive
  uint32_t last;
  std::vector<uint8_t> raw;  // least significant byte first

  using List = std::vector<NVMeSmartHealthInfo>;

  // 15 attributes; 25 with those that came with NVMe 1.2.
  static List ParseAndCreateSmart(const std::vector<uint8_t>& log, bool extended);
  static List ParseAndCreateExtSmart(const std::vector<uint8_t>& data);  // 3

  static List _CreateNewSmartInit(bool extended);
  static List _CreateNewExtSmartInit();
  static void _AddSmartInfo(List& list, uint32_t last, uint32_t first, const char* name);
  static void _FillSmart(List& list, const std::vector<uint8_t>& data);
};
