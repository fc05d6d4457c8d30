/*
 * Judges a download by the last part of its URL and by its SHA-256, where the text form of a
 * digest is decoded and handed on to the form that takes bytes.
 */
#include "Dev/BL/VERMGR/downloaded_files.h"

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/host.h"
#include "outside/include/digestcheck.h"

namespace fs = ghc::filesystem;
using OSAL::SystemUtilsImplMac;

bool BearsMark(const std::string& name) {
  // The marks are written in capitals, so the name is raised to them before the search.
  const std::string upper = tp_strutils::UpperCase(name);
  return upper.find(kStagingMark) != upper.npos || upper.find(kBackupMark) != upper.npos;
}

fs::path LibrariesFolder() {
  return SystemUtilsImplMac::MakeNativePath(SystemUtilsImplMac::GetCurrentExeDir());
}

std::string ArchiveName(const std::wstring& url) {
  // Without a slash, rfind gives npos, and npos + 1 is 0: the whole text is the name.
  const std::string name = tp_strutils::WideToUTF8(url.substr(url.rfind(L'/') + 1));
  return IsFileName(name) && !BearsMark(name) ? name : "";
}

bool HasDigest(const fs::path& file, const std::vector<unsigned char>& digest) {
  return ValidateHash(tp_strutils::UTF8ToWide(file).c_str(), digest.data(), digest.size());
}

bool HasDigest(const fs::path& file, const std::string& digest) {
  std::vector<unsigned char> bytes;
  tp_encoder::Base64Decode(bytes, digest);
  return HasDigest(file, bytes);
}
