#include "Dev/ZOR/ZORCommands/inquiry_data.h"

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/texts.h"

std::string _GetString(size_t first, size_t last, const std::vector<uint8_t>& data) {
  const ByteView bytes = ByteView(data).Part(first, last - first + 1);
  return {bytes.begin(), bytes.end()};
}

void InquiryData::_Parse(const std::vector<uint8_t>& data) {
  vendorIdentification = _GetString(8, 15, data);
  productIdentification = _GetString(16, 31, data);
  productRevisionLevel = _GetString(32, 35, data);
  tp_strutils::TrimStrRight(productIdentification);
}
