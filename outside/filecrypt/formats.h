// The two formats of encrypted files. Both begin with a signature of 16 bytes, which stands in the
// installation settings.
//
//   packages        32 bytes: signature, length of the data (64 bits, little-endian), 8 zeros
//                   the data, filled up with zeros to whole blocks
//                   all of it in AES-256-ECB, without a checksum: changed data goes unnoticed
//   configuration   signature, nonce (12 bytes), tag (16)
//                   the data in AES-256-GCM, which authenticates the signature, too
//
// Keys have 32 bytes. All operations throw a Failure. New files take the old one's place when they
// are whole.

#pragma once

#include "outside/filecrypt/cipher.h"
#include "outside/filecrypt/files.h"

void WritePackageFile(const Path& path, const unsigned char* data, size_t length,
                      const unsigned char* key);

// Reads a package file from its start to its end.
class PackageFile {
 public:
  PackageFile(const Path& path, const unsigned char* key);

  uint64_t Left() const { return left_; }  // bytes not yet read

  // Fills the room, which is whole blocks, with the next bytes, and tells how many they are. The
  // room is the caller's to wipe, also after a failure.
  size_t Read(Bytes& room);

 private:
  InputFile file_;
  Cipher cipher_;
  uint64_t left_;
};

void WriteConfigurationFile(const Path& path, const unsigned char* data, size_t length,
                            const unsigned char* key);
// `out` is empty, and the caller's to wipe, also after a failure.
void ReadConfigurationFile(Bytes& out, const Path& path, const unsigned char* key);
