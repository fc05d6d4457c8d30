// What a USB-SATA drive says of itself, and the getters that answer from it.

#include "Dev/Foun/texts.h"
#include "Dev/ZOR/SILU17/usb_sata_drive.h"
#include "Dev/ZOR/ZORCommands/ata_identify.h"
#include "Dev/ZOR/ZORCommands/ata_logs.h"

namespace {

constexpr uint8_t kStatusLog = 0xC8, kMasterLog = 0xC0;

// The status page.
constexpr size_t kMode = 0, kImageValid = 4, kVersion = 16, kVersionLength = 8, kRevision = 36;

// The master page.
constexpr size_t kMasterUserName = 16;

// The revisions whose drives speak the log protocol.
constexpr uint32_t kFirstLogRevision = 0x00010101, kLastLogRevision = 0x000FFFFF;

}  // namespace

int ZOR_UsbAtaWithSAT::CheckStatus() {
  const auto body = [&] {
    constexpr size_t kRbufDigits = 8;

    Bytes status = ReadLog(kStatusLog);
    serialNumber_ =
        ATAIdentifyDeviceParser::WholeSerialNumber(ATAIdentifyDevice(NewTransfer()).ReadBlock());
    ATAReadBuffer::ReadBufferData buffer;
    ATAReadBuffer(NewTransfer()).GetReadBufferData(buffer);

    status_ = std::move(status);
    if (buffer.rbufText.size() > kRbufDigits) throw FieldOverflow{};
    rbuf_ = buffer.rbufText;
    if (GetMode() >= eMode_SecurityOff) {
      const Bytes page = ReadLog(kMasterLog);
      std::copy(page.begin(), page.end(), masterPage_.begin());
    }
    const uint32_t revision = ByteView(status_).Little32(kRevision);
    protocol_ = revision >= kFirstLogRevision && revision <= kLastLogRevision ? kLog : kLegacy;
  };
  return Guarded(__func__, body, Abort::kError);
}

unsigned char ZOR_UsbAtaWithSAT::GetMode() const { return status_[kMode]; }

bool ZOR_UsbAtaWithSAT::IsShadowImageValid() const { return status_[kImageValid] == 1; }

unsigned int ZOR_UsbAtaWithSAT::GetSAreaVersion() const {
  return SecureAreaVersion(ByteView(status_).Part(kVersion, kVersionLength));
}

const char* ZOR_UsbAtaWithSAT::GetMasterUserName() const {
  return reinterpret_cast<const char*>(&masterPage_[kMasterUserName]);
}

int ZOR_UsbAtaWithSAT::GetRbuf(unsigned int& value) {
  value = tp_strutils::HexStringToUint(rbuf_);
  return eResult_Done;
}

unsigned long long ZOR_UsbAtaWithSAT::GetChunkSize() const {
  return protocol_ == kLegacy ? 65536 : 32768;
}

std::string ZOR_UsbAtaWithSAT::GetModelNumber() const { return ""; }
std::string ZOR_UsbAtaWithSAT::GetFirmware() const { return ""; }
std::string ZOR_UsbAtaWithSAT::GetSerialNumber() const { return ""; }
