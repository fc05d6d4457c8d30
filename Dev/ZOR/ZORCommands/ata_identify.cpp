#include "Dev/ZOR/ZORCommands/ata_identify.h"

#include <optional>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/texts.h"

namespace {

// The block, by its 16-bit words.
class IdentifyBlock {
 public:
  explicit IdentifyBlock(const std::vector<uint8_t>& block) : bytes_(block) {}

  uint16_t Word(size_t word) const { return bytes_.Little16(2 * word); }
  bool Bit(size_t word, unsigned bit) const { return Word(word) >> bit & 1; }

  // Sets the flag when the bit is set, and leaves it alone otherwise.
  void _ExtractATABoolean(bool& flag, size_t word, unsigned bit) const {
    if (Bit(word, bit)) flag = true;
  }

  uint8_t _ExtractATAUint8(size_t word) const { return static_cast<uint8_t>(Word(word)); }

  // The first word is the lowest.
  uint64_t _ExtractATAUint64(size_t first, size_t last) const {
    uint64_t value = 0;
    for (size_t word = last + 1; word-- > first;) value = value << 16 | Word(word);
    return value;
  }

  // World-wide names have the first word at the top.
  uint64_t _ExtractATAUint64forWWID(size_t first, size_t last) const {
    uint64_t value = 0;
    for (size_t word = first; word <= last; ++word) value = value << 16 | Word(word);
    return value;
  }

  // Texts have the first character of each pair in the high byte.
  std::string _ExtractATAString(size_t first, size_t last) const {
    std::string text;
    for (size_t word = first; word <= last; ++word) {
      for (const int byte : {Word(word) >> 8, Word(word) & 0xFF}) {
        text += _IsAtaChar(byte) ? static_cast<char>(byte) : ' ';
      }
    }
    return text;
  }

  std::optional<uint32_t> HighestBit(size_t word, unsigned from, unsigned downTo) const {
    for (unsigned bit = from + 1; bit-- > downTo;) {
      if (Bit(word, bit)) return bit;
    }
    return std::nullopt;
  }

 private:
  static bool _IsAtaChar(int byte) { return byte >= 0x20 && byte <= 0x7E; }

  ByteView bytes_;
};

}  // namespace

void ATAIdentifyDevice::GetIdentifyData(IdentifyData& data) {
  ATAIdentifyDeviceParser::Parse(data, ReadBlock());
}

std::vector<uint8_t> ATAIdentifyDevice::ReadBlock() {
  std::vector<uint8_t> block(kSector);
  try {
    _DoIdentifyDevice(block);
  } catch (const ZORCommandsLExcept& e) {
    _CheckAbortBitAndZeroBufferAndRethrow(e, block);
  }
  return block;
}

void ATAIdentifyDevice::_DoIdentifyDevice(std::vector<uint8_t>& block) {
  const AtaOutput_D2H out = SendDataIn(__func__, TaskFile(0xEC, 0, Sectors(block)), block);
  CheckDelivered(out, block);
}

void ATAIdentifyDeviceParser::Parse(IATAIdentifyDevice::IdentifyData& data,
                                    const std::vector<uint8_t>& block) {
  const IdentifyBlock words(block);
  data.SerialNumber = WholeSerialNumber(block);
  data.FirmwareRevision = words._ExtractATAString(23, 26);
  data.ModelNumber = words._ExtractATAString(27, 46);
  ParseModel(data);

  data.IsNonRotating = words.Word(217) == 1;
  data.SataGeneration = words.HighestBit(76, 7, 0).value_or(data.SataGeneration);
  data.NegotiatedSpeed = words.Word(77) >> 1 & 7;
  data.AtaMajorVersion =
      words.Bit(80, 8) ? 8 : words.HighestBit(80, 7, 4).value_or(data.AtaMajorVersion);
  data.MultipleSectorCount = words._ExtractATAUint8(47);
  data.LogicalSectorSize = words.Bit(106, 12) ? 2 * words._ExtractATAUint64(117, 118) : 512;
  data.IsLba48 = words.Bit(83, 10);
  data.UserAddressableSectors =
      data.IsLba48 ? words._ExtractATAUint64(100, 103) : words._ExtractATAUint64(60, 61);
  if (words.Bit(84, 8)) data.WorldWideName = words._ExtractATAUint64forWWID(108, 111);
  words._ExtractATABoolean(data.IsSecurityLocked, 128, 2);
  words._ExtractATABoolean(data.IsTrimSupported, 169, 0);

  tp_strutils::TrimStr(data.SerialNumber);
  tp_strutils::TrimStr(data.FirmwareRevision);
  tp_strutils::TrimStr(data.ModelNumber);
}

std::string ATAIdentifyDeviceParser::WholeSerialNumber(const std::vector<uint8_t>& block) {
  return IdentifyBlock(block)._ExtractATAString(10, 19);
}

void ATAIdentifyDeviceParser::ParseModel(IATAIdentifyDevice::IdentifyData& data) {
  if (tp_strutils::TrimStrRight(data.ModelNumber).empty()) {
    data.ModelNumber = "UNKNOWN DRIVE";
    data.ModelPrefix = "UNKNOWN";
    return;
  }
  const size_t end = data.ModelNumber.find_first_of(" 0123456789");
  if (end != 0 && end != std::string::npos) data.ModelPrefix = data.ModelNumber.substr(0, end);
}
