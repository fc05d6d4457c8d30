#include "Dev/BL/VERMGR/sign_checker.h"

#include <algorithm>

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/texts.h"
#include "mac/bundle.h"

namespace fs = ghc::filesystem;

namespace {

constexpr fs::perms kExecutable =
    fs::perms::owner_exec | fs::perms::group_exec | fs::perms::others_exec;

// `top`: it lies directly in the folder.
bool IsCode(const fs::directory_entry& entry, bool top) {
  const std::string extension = tp_strutils::LowerCase(entry.path().extension());
  if (extension == ".dylib" || extension == ".pkg" || extension == ".app") return true;
  if (entry.is_directory()) return false;
  return (top && extension.empty()) || (entry.status().permissions() & kExecutable) != fs::perms();
}

// False also for a link that leads nowhere: later something might lie there.
bool LeadsInto(const fs::path& folder, const fs::path& link) {
  std::error_code nowhere;
  const fs::path target = fs::canonical(link, nowhere);
  return !nowhere &&
         std::mismatch(folder.begin(), folder.end(), target.begin(), target.end()).first ==
             folder.end();
}

bool MayRun(const fs::path& folder) {
  const fs::path top = fs::canonical(folder);
  const SignCheckerImplMac checker;
  for (auto entry = fs::recursive_directory_iterator(top); entry != end(entry); ++entry) {
    if (entry->is_symlink() && !LeadsInto(top, entry->path())) return false;
    // A link's name may make code of a file that doesn't look like it where it lies.
    if (!IsCode(*entry, entry.depth() == 0)) continue;
    if (!checker.VerifyExecutable(tp_strutils::UTF8ToWide(entry->path()))) return false;
    entry.disable_recursion_pending();
  }
  return true;
}

}  // namespace

bool SignCheckerImplMac::VerifyExecutable(const std::wstring& path) const {
  return AtBoundary(L"VERMGR", __func__, false, [&] {
    return mac::VerifyCode(tp_strutils::WideToUTF8(path), product::kSigningTeam);
  });
}

bool SignCheck(const fs::path& folder) {
  TP_LOG(L"VERMGR", Info, L"Sign checker start");
  const bool mayRun = AtBoundary(L"VERMGR", __func__, false, [&] { return MayRun(folder); });
  TP_LOG(L"VERMGR", Info, L"Sign checker end : " << (mayRun ? L"success" : L"fail"));
  return mayRun;
}
