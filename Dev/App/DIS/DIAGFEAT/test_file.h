// The file with which a short scan tests a drive, in the root folder of one of its volumes.

#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>

#include "Dev/Foun/descriptor.h"

inline constexpr uint64_t kTestFileSize = 1 << 30;

// Locked until it is let go, which tells it from one that a killed service has left behind. Removed
// at the end.
class TestFile {
 public:
  // A new one, with a name of its own. Null when it can't be made.
  static std::unique_ptr<TestFile> Make(const std::string& folder);
  ~TestFile();
  TestFile(const TestFile&) = delete;
  TestFile& operator=(const TestFile&) = delete;

  // It stays, and its drive can be ejected, erased or divided.
  void LetGo() { file_.Close(); }

  const std::string& path() const { return path_; }

 private:
  TestFile(std::string path, Descriptor file) : path_(std::move(path)), file_(std::move(file)) {}

  const std::string path_;
  Descriptor file_;
};

// Those that nobody holds any more.
void RemoveLostTestFiles(const std::string& folder);
