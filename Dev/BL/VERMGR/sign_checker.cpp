#include "Dev/BL/VERMGR/sign_checker.h"

#include <algorithm>

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/BL/VERMGR/downloaded_files.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/texts.h"
#include "mac/bundle.h"

namespace fs = ghc::filesystem;

namespace {

constexpr fs::perms kExecutable =
    fs::perms::owner_exec | fs::perms::group_exec | fs::perms::others_exec;

constexpr const char* kHarmless[] = {".png", ".jpg", ".icns", ".strings", ".txt", ".zip"};

// Whoever later looks through the installed folders has one open for each level.
constexpr int kDeepest = 20;

bool HasHarmlessName(const fs::path& file) {
  const std::string extension = tp_strutils::LowerCase(file.extension());
  return std::find(std::begin(kHarmless), std::end(kHarmless), extension) != std::end(kHarmless);
}

// In "Tools" each program has a folder of its name, which would give way to a file.
bool TakesFoldersPlace(const fs::path& file) {
  return tp_strutils::LowerCase(file.parent_path().filename()) == "tools";
}

bool MayBeInstalled(const fs::directory_entry& entry) {
  const fs::path& path = entry.path();
  const fs::file_status status = entry.symlink_status();
  if (BearsMark(path.filename())) return false;
  if (fs::is_directory(status)) return !IsBundle(path);
  return MayBeUnsigned(path) ||
         (fs::is_regular_file(status) && !TakesFoldersPlace(path) &&
          SignCheckerImplMac().VerifyExecutable(tp_strutils::UTF8ToWide(path)));
}

}  // namespace

bool IsBundle(const fs::path& folder) {
  return !folder.extension().empty() && folder.extension() != ".lproj";
}

bool MayBeUnsigned(const fs::path& file) {
  const fs::file_status status = fs::symlink_status(file);
  return fs::is_regular_file(status) && (status.permissions() & kExecutable) == fs::perms::none &&
         HasHarmlessName(file);
}

bool SignCheckerImplMac::VerifyExecutable(const std::wstring& path) const {
  return AtBoundary(L"VERMGR", __func__, false, [&] {
    const fs::path file = tp_strutils::WideToUTF8(path);
    return mac::VerifyCode(file, product::kSigningTeam, product::CodeIdentifier(file.filename()));
  });
}

void TidyUnpacked(const fs::path& folder) {
  AtBoundary(L"VERMGR", __func__, [&] {
    RemoveUsedFiles(folder / "__MACOSX");
    fs::recursive_directory_iterator next(folder);
    while (next != end(next) && next.depth() < kDeepest) {
      const fs::directory_entry file = *next;
      ++next;
      if (!fs::is_regular_file(file.symlink_status())) continue;
      const std::string name = file.path().filename();
      if (name == ".DS_Store" || name.rfind("._", 0) == 0)
        fs::remove(file);
      else if (HasHarmlessName(file))
        fs::permissions(file, static_cast<fs::perms>(0644));
    }
  });
}

bool SignCheck(const fs::path& folder) {
  TP_LOG(L"VERMGR", Info, L"Sign checker start");
  const bool passes = AtBoundary(L"VERMGR", __func__, false, [&] {
    int left = 1000;  // files and folders: a scan waits for this check
    fs::recursive_directory_iterator entry(folder);
    while (entry != end(entry) && entry.depth() < kDeepest && --left >= 0 && MayBeInstalled(*entry))
      ++entry;
    return entry == end(entry);
  });
  TP_LOG(L"VERMGR", Info, L"Sign checker end : " << (passes ? L"success" : L"fail"));
  return passes;
}
