#include "Dev/ZOR/SILU17/bridge_chip.h"

#include <algorithm>
#include <numeric>

#include "Dev/Foun/byte_view.h"
#include "Dev/ZOR/SILU17/module.h"

namespace {

using Bytes = std::vector<unsigned char>;

enum Operation : unsigned char {
  INQUIRY = 0x12,
  READ_CONFIG = 0xE0,
  WRITE_CONFIG = 0xE1,
  WRITE_FIRMWARE = 0xE3,
  RELINK = 0xE8,
};

constexpr unsigned long kBlockLength = 6;

// Length, image, family code, sum of the image's bytes.
Bytes FirmwareFrame(const Bytes& image, unsigned char familyCode) {
  Bytes frame;
  frame.reserve(image.size() + 4);
  frame.push_back(static_cast<unsigned char>(image.size()));
  frame.push_back(static_cast<unsigned char>(image.size() >> 8));
  frame.insert(frame.end(), image.begin(), image.end());
  frame.push_back(familyCode);
  frame.push_back(static_cast<unsigned char>(std::accumulate(image.begin(), image.end(), 0u)));
  return frame;
}

}  // namespace

int BridgeChip::GetBridgeASICType(unsigned short& type) {
  constexpr size_t kType = 36;
  Bytes data(kType + 2);
  const int read = DataIn(__func__, INQUIRY, static_cast<unsigned char>(data.size()), data);
  if (read == ISIL_PortableSSD::eResult_Done) type = ByteView(data).Little16(kType);
  return read;
}

int BridgeChip::ReadBridgeConfig(ISIL_PortableSSD::BridgeConfig_ASMedia& config) {
  Bytes data(sizeof config.bytes);
  const int read = DataIn(__func__, READ_CONFIG, 0, data);
  if (read == ISIL_PortableSSD::eResult_Done) std::copy(data.begin(), data.end(), config.bytes);
  return read;
}

int BridgeChip::WriteBridgeConfig(const ISIL_PortableSSD::BridgeConfig_ASMedia& config) {
  return DataOut(__func__, WRITE_CONFIG, Bytes(std::begin(config.bytes), std::end(config.bytes)));
}

int BridgeChip::WriteBridgeFirmware(const Bytes& image, unsigned char familyCode) {
  constexpr size_t kLongest = 0xFFFF;
  if (image.size() > kLongest) {
    TP_LOG(kModule, Failure, L"Buffer overflow while copying");
    return ISIL_PortableSSD::eResult_Failed;
  }
  timeout_ = kSlowTimeout;
  return DataOut(__func__, WRITE_FIRMWARE, FirmwareFrame(image, familyCode));
}

// Others would lose what they have begun.
int BridgeChip::Relink() {
  const Owned<IDriveTurn> turn(transfer_.TakeTurn());
  if (!turn) return SILC_FAILED;
  unsigned char block[kBlockLength] = {RELINK};
  return judge_(transfer_.NonData(block, kBlockLength, timeout_));
}

int BridgeChip::DataIn(const char* name, unsigned char operation, unsigned char length,
                       Bytes& data) {
  unsigned char block[kBlockLength] = {operation, 0, 0, 0, length, 0};
  const int result = judge_(transfer_.DataIn(block, kBlockLength, data, timeout_));
  if (result == SILC_OK) return ISIL_PortableSSD::eResult_Done;
  TP_LOG_AS(name, kModule, Failure, L"Failed DataIn, ret: " << result);
  return ISIL_PortableSSD::eResult_Failed;
}

int BridgeChip::DataOut(const char* name, unsigned char operation, const Bytes& data) {
  unsigned char block[kBlockLength] = {operation};
  const int result = judge_(transfer_.DataOut(block, kBlockLength, data, timeout_));
  if (result == SILC_OK) return ISIL_PortableSSD::eResult_Done;
  TP_LOG_AS(name, kModule, Failure, L"Failed DataOut, ret: " << result);
  return ISIL_PortableSSD::eResult_Failed;
}
