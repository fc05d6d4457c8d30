// Folders for one piece of work, which go with all that is in them when it is over.

#pragma once

#include <string>
#include <vector>

// One thread at a time.
class DirOpHelper {
 public:
  DirOpHelper() = default;
  ~DirOpHelper() { Release(); }
  DirOpHelper(const DirOpHelper&) = delete;
  DirOpHelper& operator=(const DirOpHelper&) = delete;

  // True when the folder is there, with all folders above it. Release removes this one, also when
  // it was there before.
  bool CreateDir(const std::wstring& path);
  // Afterwards the object is as new.
  void Release();

 private:
  std::vector<std::wstring> folders_;
};
