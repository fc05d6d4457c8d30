#include "Driver/tbportdriver/BrelSnti.h"

namespace {

constexpr std::uint8_t kSecurityProtocolIn = 0xA2, kSecurityProtocolOut = 0xB5;
constexpr std::uint8_t kSecurityReceive = 0x82, kSecuritySend = 0x81;
constexpr std::uint16_t kReEnumerate = 0x0032;

struct Outcome {
  std::uint8_t status, senseKey, asc, ascq;
};

constexpr Outcome kIllegalField = {0x02, 0x5, 0x24, 0x00};
constexpr Outcome kDataProtect = {0x02, 0x7, 0x27, 0x00};
constexpr Outcome kInternalFailure = {0x02, 0x4, 0x44, 0x00};  // what no table knows

constexpr Outcome genericCommandStatusTable[] = {
    {0x00, 0x0, 0x00, 0x00},  // 00h
    {0x02, 0x5, 0x20, 0x00}, {0x02, 0x5, 0x24, 0x00}, {0x02, 0x5, 0x24, 0x00},
    {0x02, 0x3, 0x00, 0x00}, {0x40, 0xB, 0x00, 0x00}, {0x02, 0x4, 0x44, 0x00},
    {0x40, 0xB, 0x00, 0x00}, {0x40, 0xB, 0x00, 0x00}, {0x40, 0xB, 0x00, 0x00},
    {0x40, 0xB, 0x00, 0x00}, {0x02, 0x5, 0x20, 0x09},  // 0Bh
    {0x02, 0x5, 0x21, 0x00},                           // 80h
    {0x02, 0x3, 0x00, 0x00}, {0x02, 0x2, 0x04, 0x01},  // 82h
};
constexpr Outcome commandSpecificStatusTable[] = {
    {0x02, 0x5, 0x00, 0x00},  // 00h
    {0x02, 0x6, 0x44, 0x00}, {0x02, 0x6, 0x44, 0x00}, {0x02, 0x5, 0x00, 0x00},
    {0x02, 0x6, 0x44, 0x00}, {0x02, 0x6, 0x44, 0x00}, {0x02, 0x6, 0x44, 0x00},
    {0x02, 0x6, 0x44, 0x00}, {0x02, 0x6, 0x44, 0x00}, {0x02, 0x6, 0x44, 0x00},
    {0x02, 0x5, 0x31, 0x01},  // 0Ah
    {0x02, 0x5, 0x24, 0x00},  // 80h
};
constexpr Outcome mediaErrorTable[] = {
    {0x02, 0x3, 0x03, 0x00},  // 80h
    {0x02, 0x3, 0x11, 0x00}, {0x02, 0x3, 0x10, 0x01}, {0x02, 0x3, 0x10, 0x02},
    {0x02, 0x3, 0x10, 0x03}, {0x02, 0xE, 0x1D, 0x00}, {0x02, 0x5, 0x20, 0x09},  // 86h
};

// A table holds the codes from 00h on, `low` of them, and right behind them those from 80h on.
template <std::size_t kRows>
const Outcome& Find(const Outcome (&table)[kRows], std::size_t low, unsigned char code) {
  std::size_t row = code < 0x80 ? code : code - 0x80 + low;
  bool inside = code < 0x80 ? row < low : row < kRows;
  return inside ? table[row] : kInternalFailure;
}

void Answer(BrelSnti* translation, const Outcome& outcome) {
  translation->SntiSetScsiSenseData(outcome.status, outcome.senseKey, outcome.asc, outcome.ascq);
}

std::uint32_t BigEndian(const std::uint8_t* bytes, int count) {
  std::uint32_t value = 0;
  for (int i = 0; i < count; ++i) value = value << 8 | bytes[i];
  return value;
}

}  // namespace

BrelSnti::BrelSnti(_SCSI_COMMAND* request, _BrelCommand* command, unsigned long long dmaAddress)
    : request_(request), command_(command), dmaAddress_(dmaAddress) {
  *command_ = {};
}

bool BrelSnti::translateCmd() {
  std::uint8_t opcode = request_->cdb[0];
  bool known = opcode == kSecurityProtocolIn || opcode == kSecurityProtocolOut;
  return known ? translateSecurityProtocol() : Refuse();
}

bool BrelSnti::translateSecurityProtocol() {
  const std::uint8_t* cdb = request_->cdb;
  bool in = cdb[0] == kSecurityProtocolIn;
  bool inBlocks = cdb[4] & 0x80;  // of 512 bytes
  std::uint64_t length = std::uint64_t{BigEndian(cdb + 6, 4)} * (inBlocks ? 512 : 1);

  *command_ = {};
  command_->opcode = in ? kSecurityReceive : kSecuritySend;
  if (request_->direction == (in ? kDataToDevice : kDataFromDevice)) return Refuse();
  if (request_->length < length || length > kLongestThunderboltRequest) return Refuse();

  command_->protocol = cdb[1];
  command_->protocolSpecific[0] = cdb[3];
  command_->protocolSpecific[1] = cdb[2];
  command_->length = static_cast<std::uint32_t>(length);
  command_->address[0] = static_cast<std::uint32_t>(dmaAddress_);
  command_->address[1] = static_cast<std::uint32_t>(dmaAddress_ >> 32);
  return true;
}

bool BrelSnti::isReEnumeration() const {
  return (command_->protocolSpecific[0] | command_->protocolSpecific[1] << 8) == kReEnumerate;
}

bool BrelSnti::translateCpl() {
  auto code = static_cast<unsigned char>(command_->completion >> 17);
  switch (command_->completion >> 25 & 7) {
    case 0:
      SntiMapGenericCommandStatus(code);
      break;
    case 1:
      SntiMapCommandSpecificStatus(code);
      break;
    case 2:
      SntiMapMediaErrors(code);
      break;
    default:
      Answer(this, kInternalFailure);
  }
  return request_->status == 0;
}

void BrelSnti::SntiMapGenericCommandStatus(unsigned char code) {
  Answer(this, Find(genericCommandStatusTable, 12, code));
}
void BrelSnti::SntiMapCommandSpecificStatus(unsigned char code) {
  Answer(this, code == 0x82 ? kDataProtect : Find(commandSpecificStatusTable, 11, code));
}
void BrelSnti::SntiMapMediaErrors(unsigned char code) {
  Answer(this, Find(mediaErrorTable, 0, code));
}

bool BrelSnti::Refuse() {
  Answer(this, kIllegalField);
  return false;
}

// Fixed format. What is not written stays as it came.
void BrelSnti::SntiSetScsiSenseData(std::uint8_t status, std::uint8_t senseKey, std::uint8_t asc,
                                    std::uint8_t ascq) {
  std::uint8_t* sense = request_->sense;
  request_->status = status;
  sense[0] = static_cast<std::uint8_t>((sense[0] & 0x80) | 0x70);
  sense[2] = static_cast<std::uint8_t>((sense[2] & 0xF0) | (senseKey & 0x0F));
  sense[12] = asc;
  sense[13] = ascq;
}
