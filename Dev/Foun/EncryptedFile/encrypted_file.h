// Files that the product encrypts for itself, under a key of the installation settings.
//
//   const EncryptedFile file(folder / "TLAP", EncryptedFile::kPlain);
//   std::string text;
//   if (file.Read(text) == EncryptedFile::kDamaged) file.Remove(failed);

#pragma once

#include <string>
#include <system_error>

#include "Dev/Foun/filesystem.h"

// Whoever reads, changes and writes it keeps others out meanwhile.
class EncryptedFile {
 public:
  enum Result : int {
    kDone = 0,
    kDamaged = 12,  // or another's: it is of no use
    kUnknown = -1,  // without the key, or what encrypts, nothing can be said of it
    // All others: it can't be read or written now.
  };
  // How it is encrypted.
  struct Format;
  static const Format kConfiguration, kPlain;

  EncryptedFile(ghc::filesystem::path path, const Format& format)
      : path_(std::move(path)), format_(format) {}

  const ghc::filesystem::path& path() const { return path_; }
  bool Exists() const;

  int Read(std::string& text) const;         // `text` stays after a failure
  int Write(const std::string& text) const;  // the old file stays after a failure
  // False when it is still there, with the reason.
  bool Remove(std::error_code& failed) const;

 private:
  const ghc::filesystem::path path_;
  const Format& format_;
};
