// The files of a package: what both kinds of update do with them, and how an update ends.

#pragma once

#include <string>
#include <utility>

#include "Dev/CPL/system.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/filesystem.h"

// Ends an update: thrown where it can't go on, logged where it has been cleaned up.
struct UpdateFailure {
  int result;
  std::wstring text;                // empty: it has been logged already
  const wchar_t* module = nullptr;  // in the log; null: that of the operation
};

// Runs an update. An exception of another kind answers 5.
template <class Body>
int RunUpdate(const wchar_t* module, const char* function, Body&& body) {
  return AtBoundary(module, function, 5, [&]() -> int {
    try {
      return std::forward<Body>(body)();
    } catch (const UpdateFailure& failure) {
      if (!failure.text.empty())
        TP_LOG_AS(function, failure.module ? failure.module : module, Failure, failure.text);
      return failure.result;
    }
  });
}

// What an encrypted file holds. It belongs to the encryptor, until its next operation.
struct PlainFile {
  const unsigned char* data = nullptr;
  unsigned long length = 0;
};

// Whether a file can have this name, which came from a server or in a package: it leads nowhere but
// into its folder.
bool IsFileName(const std::string& name);

// What unpacks an archive, for the platform's process runner, into 1 GiB at most: an archive's own
// word on its size is no good. No program: it isn't there.
CPLProcessInfo UnzipProcess(const std::wstring& archive, const std::wstring& folder,
                            uint64_t seconds);

// Removes a file, or a folder with all that it holds, whatever rights an archive has given them.
// Links are removed, never followed. False: something stays.
bool RemoveUsedFiles(const ghc::filesystem::path& path);

// A link in an unpacked package would lead what is written there later out of its folder.
bool HoldsLink(const ghc::filesystem::path& folder);
