// When each drive was last optimised, in the file PO/PO_LOG.txt of the product's data folder:
//
//   [{"DATE":"2026-03-05 14:07:31","SN":"S1"}]

#pragma once

#include <map>
#include <string>

class PerformedDates {
 public:
  void _ReadLastPerformedDate();

  // Empty for a drive without one.
  std::string Of(const std::string& serialNumber) { return dates_[serialNumber]; }

  // Enters the present time for this drive, unless the file can't be read now.
  void _RecordLastPerformedDate(const std::string& serialNumber);

 private:
  std::map<std::string, std::string> dates_;  // by serial number
  bool isDamaged_ = false;                    // is the file that was read
  bool isUnread_ = false;                     // it is there, and its dates would be lost
};
