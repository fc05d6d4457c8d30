// Whether code that came from outside may run.

#pragma once

#include <string>

#include "Dev/Foun/filesystem.h"

class SignCheckerImplMac {
 public:
  // A file, or a bundle as a whole. True only for an intact signature of the team that has signed
  // this product.
  bool VerifyExecutable(const std::wstring& path) const;
};

// Looks at all that an archive has brought: libraries, packages, applications, and whatever may be
// executed. False when one of them may not run, or when a link leads out of the folder.
bool SignCheck(const ghc::filesystem::path& folder);
