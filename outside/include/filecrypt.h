// Encrypted files: libfilecrypt, with the load name FILECRYPT. There are two formats: that of
// firmware packages, which has no checksum, and that of the product's own configuration, which has.
//
//   const Owned<ITalUPPLC> library(CreateNew_Tal_UPPLC());
//   const auto encryptor = NewEncryptor(*library);
//   encryptor->DecryptFileToBuffer(&data, length, key, 32, path);
//
// Results: 0 done, 1 reading failed, 9 cannot open, 10 writing failed, 12 not such a file, not this
// key, or a key that is not 32 bytes long. After a failure the outputs are as they were, and the
// old file stays.

#pragma once

#include "Dev/Foun/release.h"

// One thread at a time.
class ITalUPPLCEncryptor {
 public:
  virtual ~ITalUPPLCEncryptor() = default;
  virtual void Release() = 0;

  // The configuration format.
  virtual int EncryptConfigBufferToFile(const wchar_t* path, const unsigned char* data,
                                        unsigned long length, const unsigned char* key,
                                        unsigned long keyLength) = 0;
  // The bytes belong to the encryptor, until its next operation or Release wipes them.
  virtual int DecryptConfigFileToBuffer(const unsigned char** data, unsigned long& length,
                                        const unsigned char* key, unsigned long keyLength,
                                        const wchar_t* path) = 0;

  // The format of firmware packages.
  virtual int EncryptBufferToFile(const wchar_t* path, const unsigned char* data,
                                  unsigned long length, const unsigned char* key,
                                  unsigned long keyLength) = 0;
  virtual int DecryptFileToBuffer(const unsigned char** data, unsigned long& length,
                                  const unsigned char* key, unsigned long keyLength,
                                  const wchar_t* path) = 0;
  virtual int DecryptFileToFile(const wchar_t* destination, const wchar_t* source,
                                const unsigned char* key, unsigned long keyLength) = 0;
};

// Release its encryptors first.
class ITalUPPLC {
 public:
  virtual ~ITalUPPLC() = default;
  virtual void Release() = 0;
  virtual void CreateNewEncryptor(ITalUPPLCEncryptor** out) = 0;
};

inline Owned<ITalUPPLCEncryptor> NewEncryptor(ITalUPPLC& library) {
  ITalUPPLCEncryptor* encryptor = nullptr;
  library.CreateNewEncryptor(&encryptor);
  return Owned<ITalUPPLCEncryptor>(encryptor);
}

extern "C" ITalUPPLC* CreateNew_Tal_UPPLC();
using CreateFileEncryptionFunction = ITalUPPLC* (*)();
