#include "Dev/ZOR/ZORCommands/vendor_records.h"

#include "Dev/Foun/byte_view.h"

std::vector<uint8_t> PageOf(std::initializer_list<uint32_t> numbers, size_t size) {
  std::vector<uint8_t> page(size);
  size_t at = 0;
  for (const uint32_t number : numbers) {
    PutLittle(page, at, number, 4);
    at += 4;
  }
  return page;
}

void SNTLedStatus::Parse(const std::vector<uint8_t>& page) {
  const ByteView bytes(page);
  *this = {bytes.Little32(0), bytes.Little32(4), bytes[8], bytes[9], bytes[10]};
}

std::vector<uint8_t> SNTLedStatus::GetDataForSendToLedStatus() const {
  std::vector<uint8_t> page = PageOf({firstWord, secondWord}, 512);
  page[8] = byte8;
  page[9] = byte9;
  page[10] = byte10;
  return page;
}

void CMDStatusData::Parse(const std::vector<uint8_t>& reply) {
  const ByteView bytes(reply);
  *this = {bytes.Little32(0), bytes.Little16(4), bytes.Little16(6)};
}

void NVMeTelemetryData::SetData(const std::vector<uint8_t>& block) {
  const ByteView bytes(block);
  version_ = versionTostring(bytes[1]);
  size_ = bytes.Little32(2);
  data_ = block;
}

std::string NVMeTelemetryData::versionTostring(uint8_t version) {
  return std::to_string(version >> 4) + "." + std::to_string(version & 0x0F);
}
