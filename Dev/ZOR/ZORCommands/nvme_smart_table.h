// The SMART table of an NVMe drive as users and the drive record see it: graded rows, their cells
// as texts, and what the rows say about the drive's health.
//
// For each reading of the drive: `ClearNVMeSmartAbnormalFlag`, then `SetNVMeSmartAttribute` and
// `SetNVMeSmartAbnormalFlag` on the log's attributes, and again on those of the maker's extension,
// then `MakeSmartDataBuffer`.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommands/nvme_smart_log.h"

struct NVMeSmartHealthAttr {
  uint32_t first;
  uint32_t last;
  std::string status;
  std::string name;
  std::vector<uint8_t> raw;
  bool isCritical;  // whether the drive's health depends on it
};

// No locks: one thread at a time.
class NVMeSmartHealthAttrSetter {
 public:
  enum NVME_SMART_TYPE : char { BYTE, DESCRIPTION, RAW_DATA, STATUS, CRITICAL_PARAM, TYPE_COUNT };
  static const char* const SM_NVME_SMART_HEADER_STR_MAP[TYPE_COUNT];

  enum Health : int32_t { UNKNOWN = 0, CRITICAL = 1, FAIR = 2, GOOD = 3 };

  // Grades the attributes into `out`, which is `rows` or `extendedRows`, and updates the summary.
  // An attribute that the list lacks leaves its part of the summary as it was.
  void SetNVMeSmartAttribute(const NVMeSmartHealthInfo::List& list,
                             std::vector<NVMeSmartHealthAttr>& out);

  // Raises the flags that the attributes call for; lowers none.
  void SetNVMeSmartAbnormalFlag(const NVMeSmartHealthInfo::List& list);
  void ClearNVMeSmartAbnormalFlag();

  // Copy one cell, cut to `size` - 1 characters. An unknown row or column leaves the buffer alone.
  void GetSmartStr(char row, char column, char* buffer, unsigned char size) const;
  void GetExtSmartStr(char row, char column, char* buffer, unsigned char size) const;

  static const char* GetHeader(char column);  // null for an unknown column

  // Appends the whole table: an object whose members all have an empty name, one for each row.
  void MakeSmartDataBuffer(std::string& text) const;

  std::vector<NVMeSmartHealthAttr> rows;
  std::vector<NVMeSmartHealthAttr> extendedRows;

  Health health = UNKNOWN;
  int32_t endurance = 0;      // for the owner's use
  uint64_t bytesWritten = 0;  // by the host
  uint32_t powerCycles = 0;
  int16_t temperature = 0;  // degrees Celsius

  bool temperatureWarning = false;
  bool healthFair = false;
  bool healthCritical = false;
  bool readOnly = false;  // never raised: a drive in read-only mode counts as critical

 private:
  // Sets `health`. Returns the spare threshold, or 0 when the health was decided without it.
  uint8_t GradeHealth(const NVMeSmartHealthInfo::List& list);
};
