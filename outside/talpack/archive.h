// A zip archive in the making.

#pragma once

#include <string>

#include "Dev/Foun/filesystem.h"

class Archive {
 public:
  Archive();
  ~Archive();
  Archive(const Archive&) = delete;
  Archive& operator=(const Archive&) = delete;

  // Where to put the file with this path in the archive. One that begins with "../" leads out of
  // it, and is packed all the same.
  ghc::filesystem::path operator/(const std::string& path) const;

  // Replaces the file, whose name ends in ".zip".
  void Write(const ghc::filesystem::path& file) const;

 private:
  ghc::filesystem::path folder_;
};
