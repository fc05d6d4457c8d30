// Writing the secure area of a USB-SATA drive: the part that a locked drive shows.

#include "Dev/ZOR/SILU17/usb_sata_drive.h"
#include "Dev/ZOR/ZORCommands/ata_logs.h"
#include "Dev/ZOR/ZORCommands/portable_update.h"

namespace {

enum Log : uint8_t { CONTROL = 0xC2, DATA = 0xCB, CHALLENGE = 0xDA };

// The legacy protocol's one page begins a transfer with a size, and finishes it with a version.
constexpr PageField kLegacySectors{4, 4}, kLegacyVersion{12, 4};

}  // namespace

void ZOR_UsbAtaWithSAT::SendLegacyControl(const PortablePage& page) const {
  const int result = RIRAUpdateCmd(NewTransfer()).SetShadowImageInfo(page.bytes);
  if (result == SILC_OK) return;
  throw Refusal{L"Failed to set shadow image information, ret: " + std::to_wstring(result)};
}

int ZOR_UsbAtaWithSAT::ShadowAreaBegin(unsigned long size, bool write) {
  return Guarded(__func__, [&] {
    if (protocol_ == kLog) return WriteLog(CONTROL, SecureAreaBegin(size, write));
    PortablePage page;
    page.PutNumber(kLegacySectors, size / 512);
    SendLegacyControl(page);
  });
}

int ZOR_UsbAtaWithSAT::ShadowAreaWrite(unsigned long, Bytes& chunk) {
  return Guarded(__func__, [&] {
    if (protocol_ == kLog) return WriteWithProof(chunk);
    const int result = RIRAUpdateCmd(NewTransfer()).SetShadowImageData(chunk);
    if (result == SILC_OK) return;
    throw Refusal{L"Failed to set shadow image data, ret: " + std::to_wstring(result)};
  });
}

void ZOR_UsbAtaWithSAT::WriteWithProof(Bytes& chunk) {
  if (!secureAreaKey_) secureAreaKey_ = SecureAreaKey::Load();
  if (!secureAreaKey_) throw Refusal{L"No setting SAreaKey"};
  const Bytes proof = secureAreaKey_->Proof(ByteView(ReadLog(CHALLENGE)));
  chunk.insert(chunk.end(), proof.begin(), proof.end());
  ATASmartWriteLogSector(NewTransfer()).DoSmartWriteLogSector(chunk, DATA);
}

int ZOR_UsbAtaWithSAT::ShadowAreaEnd() {
  return Guarded(__func__, [&] {
    if (protocol_ == kLog) WriteLog(CONTROL, SecureAreaEnd());
  });
}

// The drive checks its image while it is read.
int ZOR_UsbAtaWithSAT::ShadowAreaVerify(unsigned long size) {
  constexpr unsigned long kRead = 65536;
  return Guarded(__func__, [&] {
    if (protocol_ == kLegacy) return;
    ExpectInformationSet(ShadowAreaBegin(size, false));
    Bytes ignored(kRead);
    for (unsigned long offset = 0; offset < size; offset += kRead) {
      ATASmartReadLogSector(NewTransfer()).DoSmartReadLogSector(ignored, DATA);
    }
    ExpectInformationSet(ShadowAreaEnd());
  });
}

int ZOR_UsbAtaWithSAT::ShadowAreaFinish(Bytes& version, Bytes&) {
  return Guarded(__func__, [&] {
    if (protocol_ == kLog) return WriteLog(CONTROL, SecureAreaFinish(version));
    constexpr size_t kNumber = 1;  // in the version record
    if (version.size() < kNumber + kLegacyVersion.length) throw FieldOverflow{};
    PortablePage page;
    page.Put(kLegacyVersion, ByteView(version).Part(kNumber, kLegacyVersion.length));
    SendLegacyControl(page);
  });
}
