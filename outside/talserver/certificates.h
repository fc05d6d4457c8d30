// The certificates of the maker's servers, drawn at build time. All are valid for ten years, since
// tests move the clock by weeks.
//
//   ca/NAME.crt        what the product trusts; the last one by name signs
//   HOST.pem           and HOST.FLAW.pem for each flaw, whose revocation list is one of its own
//   server.key         of all these
//   crl/NAME.crl       revocation lists, as they are served
#pragma once

#include "Dev/Foun/filesystem.h"

// Throws std::runtime_error.
void MakeCertificates(const ghc::filesystem::path& folder);
