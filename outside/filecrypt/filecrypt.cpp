/*
 * Offers the encryption of configuration and package files through an interface that returns codes
 * instead of throwing. Each operation goes through Run, which checks the key, turns failures into
 * results and clears the text of the operation before. Decrypted buffers belong to the Encryptor,
 * and callers get only a pointer into them.
 */
#include "outside/include/filecrypt.h"

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/wipe.h"
#include "outside/filecrypt/formats.h"

namespace {

constexpr wchar_t kModule[] = L"FILECRYPT";

Path PathOf(const wchar_t* path) {
  if (path == nullptr) throw Failure(kCannotOpen, "No path");
  return OSAL::SystemUtilsImplMac::MakeNativePath(path);
}

void DecryptToFile(const Path& destination, PackageFile source) {
  // The plain text passes through one piece of 262,144 bytes, however large the file, and the
  // piece is wiped even if a write throws.
  Bytes piece(1 << 18);
  const WipeAtEnd wipe(piece);
  OutputFile file(destination);
  while (source.Left() > 0) file.Write(piece.data(), source.Read(piece));
  file.Finish();
}

class Encryptor : public ITalUPPLCEncryptor {
 public:
  void Release() override { delete this; }

  int EncryptConfigBufferToFile(const wchar_t* path, const unsigned char* data,
                                unsigned long length, const unsigned char* key,
                                unsigned long keyLength) override {
    return Run(__func__, key, keyLength,
               [&] { WriteConfigurationFile(PathOf(path), data, length, key); });
  }
  int EncryptBufferToFile(const wchar_t* path, const unsigned char* data, unsigned long length,
                          const unsigned char* key, unsigned long keyLength) override {
    return Run(__func__, key, keyLength,
               [&] { WritePackageFile(PathOf(path), data, length, key); });
  }

  int DecryptConfigFileToBuffer(const unsigned char** data, unsigned long& length,
                                const unsigned char* key, unsigned long keyLength,
                                const wchar_t* path) override {
    const int result =
        Run(__func__, key, keyLength, [&] { ReadConfigurationFile(plain_, PathOf(path), key); });
    return HandOut(result, data, length);
  }
  int DecryptFileToBuffer(const unsigned char** data, unsigned long& length,
                          const unsigned char* key, unsigned long keyLength,
                          const wchar_t* path) override {
    const int result = Run(__func__, key, keyLength, [&] {
      PackageFile file(PathOf(path), key);
      // Room for whole blocks: 20 bytes left need 32. The second resize cuts the buffer to the
      // length that Read reports.
      plain_.resize(WholeBlocks(file.Left()));
      plain_.resize(file.Read(plain_));
    });
    return HandOut(result, data, length);
  }

  int DecryptFileToFile(const wchar_t* destination, const wchar_t* source, const unsigned char* key,
                        unsigned long keyLength) override {
    return Run(__func__, key, keyLength, [&] {
      DecryptToFile(PathOf(destination), {PathOf(source), key});
    });
  }

 private:
  // Each operation wipes what the one before has decrypted, at its end: that may be what it
  // encrypts.
  template <class Body>
  int Run(const char* operation, const unsigned char* key, unsigned long keyLength, Body body) {
    Bytes last;
    // `plain_` starts out empty, while `last` keeps the old buffer alive until Run returns, so
    // `data` may point into it. After that, pointers from the earlier call are dead.
    last.swap(plain_);
    const WipeAtEnd wipe(last);
    const int result = AtBoundary(kModule, operation, int{kReadFailed}, [&]() -> int {
      try {
        // Checked before any file is opened: a key that isn't 32 bytes long gives kNotOurs and
        // leaves the destination untouched.
        if (key == nullptr || keyLength != kKeyLength) throw Failure(kNotOurs, "No such key");
        body();
        return kDone;
      } catch (const Failure& failure) {
        TP_LOG_AS(operation, kModule, Failure, failure.what() << L", ret: " << failure.code);
        return failure.code;
      }
    });
    // A body that fails may have decrypted something already, as a configuration is before its tag
    // is checked.
    if (result != kDone) Wipe(plain_);
    return result;
  }

  // On failure the caller's variables stay as they were. An empty file gives length 0 with a
  // pointer that isn't null. The pointer holds until the next operation or Release.
  int HandOut(int result, const unsigned char** data, unsigned long& length) const {
    if (result != kDone) return result;
    static constexpr unsigned char kNothing = 0;
    *data = plain_.empty() ? &kNothing : plain_.data();
    length = plain_.size();
    return result;
  }

  Bytes plain_;
  // Declared after `plain_`, so it is destroyed first and still finds the buffer to wipe.
  const WipeAtEnd<Bytes> wipe_{plain_};
};

class Library : public ITalUPPLC {
 public:
  void Release() override { delete this; }
  void CreateNewEncryptor(ITalUPPLCEncryptor** out) override { *out = new Encryptor; }
};

}  // namespace

extern "C" EXPORTED ITalUPPLC* CreateNew_Tal_UPPLC() { return new Library; }
