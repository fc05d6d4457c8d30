// Encrypted files: a firmware package of 256 MiB, from disk to disk.
#include <cstdlib>

#include "Dev/Foun/host.h"
#include "Dev/Foun/texts.h"
#include "bench.h"
#include "outside/include/digestcheck.h"
#include "outside/include/filecrypt.h"

namespace bench {
namespace {

// Writes one encrypted package into the machine's folder and times its decryption and its digest
// check, each beside the openssl command that does similar work on the same file. Every
// preparation writes the package again, so an entry can be measured alone. The array has 33 places
// for 32 letters and the closing zero, and the calls pass 32 as the length.
constexpr unsigned char kKey[33] = "a key of just thirty-two letters";

std::string InMachine(const char* name) {
  return std::string(std::getenv("MAC_MACHINE")) + "/" + name;
}
std::wstring Encrypted() { return tp_strutils::UTF8ToWide(InMachine("package.enc")); }

void WritePackage() {
  static const Owned<ITalUPPLC> library(CreateNew_Tal_UPPLC());
  // 256 << 20 is 268,435,456 bytes, which still fits an int.
  const std::string data(256 << 20, 'x');
  const auto* bytes = reinterpret_cast<const unsigned char*>(data.data());
  if (NewEncryptor(*library)->EncryptBufferToFile(Encrypted().c_str(), bytes, data.size(), kKey,
                                                  32) != 0)
    std::abort();
}

std::function<void()> Decryption() {
  WritePackage();
  return [path = tp_strutils::UTF8ToWide(InMachine("package"))] {
    const Owned<ITalUPPLC> library(CreateNew_Tal_UPPLC());
    if (NewEncryptor(*library)->DecryptFileToFile(path.c_str(), Encrypted().c_str(), kKey, 32) != 0)
      std::abort();
  };
}

std::function<void()> DigestCheck() {
  WritePackage();
  return [] { ValidateHash(Encrypted().c_str(), kKey, 32); };
}

// What the file's data take without the format.
std::function<void()> OpenSsl(const std::string& words) {
  WritePackage();
  return [command = "openssl " + words + " '" + InMachine("package.enc") + "' >/dev/null"] {
    if (std::system(command.c_str()) != 0) std::abort();
  };
}
std::function<void()> OpenSslEnc() {
  std::string key;
  // High half first, then the low one: 'a' is 0x61 and becomes "61", so 32 letters give 64 digits.
  for (int i = 0; i < 32; ++i)
    key += "0123456789abcdef"[kKey[i] >> 4], key += "0123456789abcdef"[kKey[i] & 15];
  // Ends in "-in" because OpenSsl appends the quoted path of the package. Without -nopad openssl
  // would look for padding in the last block, and a failure there aborts the run.
  return OpenSsl("enc -d -aes-256-ecb -nopad -K " + key + " -out '" + InMachine("other") + "' -in");
}
std::function<void()> OpenSslDigest() { return OpenSsl("dgst -sha256"); }

const Measurements kFiles = {
    {"openssl enc", "", OpenSslEnc},
    {"openssl dgst", "", OpenSslDigest},
    {"file decrypted into a file", "openssl enc", Decryption},
    {"digest of a file", "openssl dgst", DigestCheck},
};

}  // namespace
}  // namespace bench
