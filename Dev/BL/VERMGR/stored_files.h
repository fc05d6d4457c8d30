// The files that the version manager keeps.

#pragma once

#include <mutex>
#include <string>

#include "Dev/Foun/filesystem.h"

class ITalUPPLCEncryptor;

// Held while a file is read, changed and replaced, and while modules are put in place: by one
// thread of the process, since a new version manager may stand beside the one that it replaces.
// Never held during an exchange or a download.
std::unique_lock<std::mutex> FileOperations();

// With all folders above it. A failure is logged as `function`'s.
void MakeFolder(const ghc::filesystem::path& folder, const char* function);

// One encrypted file in "Config" of the installed product's folder. Its key is one of the
// installation settings. Whoever uses it holds FileOperations.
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

  EncryptedFile(const char* name, const Format& format);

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
