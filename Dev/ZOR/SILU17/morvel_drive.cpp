#include "Dev/ZOR/SILU17/morvel_drive.h"

#include "Dev/ZOR/ZORCommands/ata_logs.h"

namespace {

enum Feature : uint8_t { CONTROL = 3, DATA = 4 };

}  // namespace

void ZOR_UsbAtaWithMorvel::SendControl(const PortablePage& page) const {
  ATASMBRAccess(NewTransfer()).DoSMBRAccess(page.bytes, CONTROL);
}

int ZOR_UsbAtaWithMorvel::ShadowAreaBegin(unsigned long size, bool write) {
  return Guarded(__func__, [&] { SendControl(SecureAreaBegin(size, write)); });
}

int ZOR_UsbAtaWithMorvel::ShadowAreaWrite(unsigned long, Bytes& chunk) {
  return Guarded(__func__, [&] { ATASMBRAccess(NewTransfer()).DoSMBRAccess(chunk, DATA); });
}

int ZOR_UsbAtaWithMorvel::ShadowAreaEnd() {
  return Guarded(__func__, [&] { SendControl(SecureAreaEnd()); });
}

int ZOR_UsbAtaWithMorvel::ShadowAreaFinish(Bytes& version, Bytes& trailer) {
  return Guarded(__func__, [&] {
    PortablePage page = SecureAreaFinish(version);
    if (trailer.size() > kSecureAreaTrailer.length) throw Refusal{L"Buffer Overflow while copying"};
    page.Put(kSecureAreaTrailer, trailer);
    SendControl(page);
  });
}

int ZOR_UsbAtaWithMorvel::ShadowAreaVerify(unsigned long) { return eResult_Done; }
