// Whether what came from outside may lie among the installed files.

#pragma once

#include <string>

#include "Dev/Foun/filesystem.h"

class SignCheckerImplMac {
 public:
  // True only for an intact signature of the team that has signed this product, under the
  // identifier that the build gives to a file of this name. So no file can pass for another.
  bool VerifyExecutable(const std::wstring& path) const;
};

// Whether this is a file that nobody runs or trusts: a picture, a text, the package in a firmware
// archive. Anybody may have made it, so it decides nothing.
bool MayBeUnsigned(const ghc::filesystem::path& file);

// Of all folders with an extension, only those with a language's texts are none. A bundle that is
// installed file by file would be half old and half new.
bool IsBundle(const ghc::filesystem::path& folder);

// After unpacking: a Mac packs files of its own with the others, and pictures, texts and packages
// that everybody may change and execute, as each file on exFAT. The first go, the others get the
// usual rights.
void TidyUnpacked(const ghc::filesystem::path& folder);

// Looks at all that an archive has brought. Every file is the maker's, but for those that may be
// unsigned. False also for links, bundles, names of folders that come and go with an installation,
// programs in the place of a tool's folder, folders that lie very deep, and more than 1000 files
// and folders.
bool SignCheck(const ghc::filesystem::path& folder);
