// Records each image, with its SHA-256 digest, and answers with the machine's
// key `flash.result`.

#include <openssl/sha.h>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "mac/machine/machine.h"
#include "outside/include/fwflash.h"

namespace {

class RecordingFlasher : public IFWFLASH {
 public:
  void Release() override { delete this; }
  bool IsMultiBinarySupportSSD() override { return false; }
  void SetZOR(const ISILManager*, const ISILDevIndexList*) override {}
  int UpdateFirmware(unsigned disk, const unsigned char* image, unsigned long length,
                     const char*) override {
    return AtBoundary(L"RECORDFLASH", __func__, 2, [&] {
      std::string digest(SHA256_DIGEST_LENGTH, '\0');
      SHA256(image, length, reinterpret_cast<unsigned char*>(digest.data()));
      mac::machine::Record(
          "flash", mac::Value::dictionary(
                       {{"disk", disk}, {"length", length}, {"digest", mac::Value::data(digest)}}));
      return static_cast<int>(mac::machine::Setting("flash.result").asInt());
    });
  }
};

}  // namespace

extern "C" EXPORTED IFWFLASH* CreateNew_FWUPDATE() { return new RecordingFlasher; }
