/*
 * Reads and writes whole files through an encryptor that is loaded from the FILECRYPT library for
 * each call. Read and Write hand their work to one helper, which fetches the key, loads the
 * library and makes the encryptor. If one of these fails, the result is kUnknown and the file is
 * not touched.
 */
#include "Dev/Foun/EncryptedFile/encrypted_file.h"

#include "Dev/Foun/installation.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/wipe.h"
#include "outside/include/filecrypt.h"

namespace {

// Lets `use` work with an encryptor, the key and its length.
template <class Use>
int WithEncryptor(Use use) {
  auto key = InstallationKey("ConfigKey", 32);
  if (!key) return EncryptedFile::kUnknown;
  const WipeAtEnd wipe(*key);
  const auto library = LoadObject<CreateFileEncryptionFunction>("FILECRYPT", "CreateNew_Tal_UPPLC");
  if (!library) return EncryptedFile::kUnknown;
  // Declared after the library, so it is destroyed first, while the library object still exists.
  const Owned<ITalUPPLCEncryptor> encryptor = NewEncryptor(*library);
  if (!encryptor) return EncryptedFile::kUnknown;
  return use(*encryptor, key->data(), key->size());
}

}  // namespace

// A pair of member pointers, so that Read and Write serve both formats with the same code.
struct EncryptedFile::Format {
  decltype(&ITalUPPLCEncryptor::EncryptBufferToFile) encrypt;
  decltype(&ITalUPPLCEncryptor::DecryptFileToBuffer) decrypt;
};
const EncryptedFile::Format EncryptedFile::kConfiguration = {
    &ITalUPPLCEncryptor::EncryptConfigBufferToFile, &ITalUPPLCEncryptor::DecryptConfigFileToBuffer};
const EncryptedFile::Format EncryptedFile::kPlain = {&ITalUPPLCEncryptor::EncryptBufferToFile,
                                                     &ITalUPPLCEncryptor::DecryptFileToBuffer};

bool EncryptedFile::Exists() const {
  std::error_code failed;
  // An error while looking also gives false, and nothing is thrown.
  return ghc::filesystem::exists(path_, failed);
}

int EncryptedFile::Read(std::string& text) const {
  return WithEncryptor([&](ITalUPPLCEncryptor& encryptor, const unsigned char* key, size_t size) {
    const unsigned char* data = nullptr;
    unsigned long length = 0;
    const std::wstring path = tp_strutils::UTF8ToWide(path_);
    const int result = (encryptor.*format_.decrypt)(&data, length, key, size, path.c_str());
    // Copied while the encryptor still exists, and by length, so zero bytes in the data are kept.
    if (result == kDone) text.assign(reinterpret_cast<const char*>(data), length);
    return result;
  });
}

int EncryptedFile::Write(const std::string& text) const {
  return WithEncryptor([&](ITalUPPLCEncryptor& encryptor, const unsigned char* key, size_t size) {
    const auto* data = reinterpret_cast<const unsigned char*>(text.data());
    const std::wstring path = tp_strutils::UTF8ToWide(path_);
    return (encryptor.*format_.encrypt)(path.c_str(), data, text.size(), key, size);
  });
}

bool EncryptedFile::Remove(std::error_code& failed) const {
  // A file that is already gone is no error, so the result is then true.
  ghc::filesystem::remove(path_, failed);
  return !failed;
}
