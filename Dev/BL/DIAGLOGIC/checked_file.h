// The file with which an integrity check tests a drive: it is filled with data that the drive has
// not seen before, and read back.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/Foun/digest.h"

class CheckedFile {
 public:
  // Opens it, and never makes it: when its drive has gone, another volume may have its place.
  explicit CheckedFile(const std::string& path);
  ~CheckedFile();
  CheckedFile(const CheckedFile&) = delete;
  CheckedFile& operator=(const CheckedFile&) = delete;

  explicit operator bool() const { return file_ >= 0; }

  // False after a failure. Both add to the digest what the file has got or given.
  bool Fill(uint64_t offset, uint64_t length, DigestMaker& digest);
  bool Read(uint64_t offset, uint64_t length, DigestMaker& digest);

  // From here on, what was written is read from the drive, not from memory.
  bool WriteOut();

 private:
  const int file_;
  std::vector<unsigned char> piece_;
};
