// The standard INQUIRY data of a SCSI device.

#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

struct InquiryData {
  static constexpr size_t kSize = 96;

  std::string productIdentification;  // without the blanks at its end
  std::string productRevisionLevel;
  std::string vendorIdentification;

 protected:
  void _Parse(const std::vector<uint8_t>& data);
};

// Bytes `first` to `last` as text; less when the data ends before.
std::string _GetString(size_t first, size_t last, const std::vector<uint8_t>& data);
