#include "Dev/ZOR/ZORCommands/ata_logs.h"

#include <algorithm>
#include <iterator>

#include "Dev/Foun/byte_view.h"

namespace {

enum SmartFeature : uint8_t { READ_LOG = 0xD5, WRITE_LOG = 0xD6 };

// The log addresses at which the drive's status counts. At others drives report errors for pages
// that they have taken or given.
constexpr uint8_t kJudgedReads[] = {0xDE};
constexpr uint8_t kJudgedWrites[] = {0xC0, 0xC1, 0xC2, 0xC6, 0xC7, 0xCB, 0xD6, 0xDE};

template <size_t N>
bool Holds(const uint8_t (&addresses)[N], uint8_t address) {
  return std::find(std::begin(addresses), std::end(addresses), address) != std::end(addresses);
}

}  // namespace

void ATAReadBuffer::GetReadBufferData(ReadBufferData& data) {
  std::vector<uint8_t> page(kSector);
  try {
    _DoReadBuffer(page);
  } catch (const ZORCommandsLExcept& e) {
    _CheckAbortBitAndZeroBufferAndRethrow(e, page);
  }
  _Parse(data, page);
}

void ATAReadBuffer::_DoReadBuffer(std::vector<uint8_t>& buffer) {
  const AtaOutput_D2H out = SendDataIn(__func__, TaskFile(0xE4, 0, Sectors(buffer)), buffer);
  CheckDelivered(out, buffer);
}

void ATAReadBuffer::_Parse(ReadBufferData& data, const std::vector<uint8_t>& page) {
  _ExtractATAString(data.rbufText, page, 8, 4);
}

void ATAReadBuffer::_ExtractATAString(std::string& out, const std::vector<uint8_t>& bytes,
                                      unsigned offset, unsigned count) {
  out.clear();
  for (const uint8_t byte : ByteView(bytes).Part(offset, count)) {
    out += std::to_string(byte >> 4) + std::to_string(byte & 0x0F);
  }
}

void ATASMBRAccess::DoSMBRAccess(const std::vector<uint8_t>& buffer, uint8_t feature) {
  SendDataOut(__func__, TaskFile(0xF7, feature, Sectors(buffer)), buffer);
}

void ATASmartReadLogSector::DoSmartReadLogSector(std::vector<uint8_t>& buffer, uint8_t logAddress) {
  const AtaOutput_D2H out =
      SendDataIn(__func__, SmartTaskFile(READ_LOG, Sectors(buffer), logAddress), buffer);
  if (Holds(kJudgedReads, logAddress)) _CheckFisAndThrow(out);
}

void ATASmartWriteLogSector::DoSmartWriteLogSector(const std::vector<uint8_t>& buffer,
                                                   uint8_t logAddress) {
  const AtaOutput_D2H out =
      SendDataOut(__func__, SmartTaskFile(WRITE_LOG, Sectors(buffer), logAddress), buffer);
  if (Holds(kJudgedWrites, logAddress)) CheckConfirmed(out);
}
