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

// Looks at all that an archive has brought. Every file is the maker's (see above), but for those
// that nobody runs or trusts: pictures, texts, and the package in a firmware archive. False also
// for links, bundles, and names of folders that come and go with an installation.
bool SignCheck(const ghc::filesystem::path& folder);
