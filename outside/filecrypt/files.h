// The files beneath the formats. All operations throw a Failure.

#pragma once

#include <cstdint>
#include <fstream>
#include <vector>

#include "Dev/Foun/whole_file.h"
#include "outside/filecrypt/failure.h"

using Bytes = std::vector<unsigned char>;
using Path = ghc::filesystem::path;

inline constexpr size_t kSignature = 16;
Bytes Signature();  // with which all our files begin

class InputFile {
 public:
  explicit InputFile(const Path& path);

  uint64_t size() const { return size_; }
  void Read(unsigned char* out, size_t length);  // all of it

 private:
  std::ifstream file_;
  uint64_t size_;
};

// Takes the old one's place when it is whole, or never.
class OutputFile {
 public:
  explicit OutputFile(const Path& path);

  void Write(const unsigned char* data, size_t length);
  void Finish();

 private:
  Replacement file_;
};
