/*
 * Checks names before they become part of a path, describes how to unpack an archive, and clears
 * away or inspects what was unpacked. The functions share no state, and UnzipProcess starts
 * nothing: its caller has to run what it returns.
 */
#include "Dev/BL/BFWPM/package_files.h"

#include <algorithm>
#include <climits>

#include "Dev/Foun/host.h"
#include "Dev/Foun/texts.h"
#include "mac/process.h"

namespace fs = ghc::filesystem;

bool IsFileName(const std::string& name) {
  return !name.empty() && name.size() <= NAME_MAX && name != "." && name != ".." &&
         name.find('/') == name.npos;
}

CPLProcessInfo UnzipProcess(const std::wstring& archive, const std::wstring& folder,
                            uint64_t seconds) {
  CPLProcessInfo unzip;
  unzip.program = OSAL::SystemUtilsImplMac::GetUnzipExePath();
  if (!fs::exists(mac::HostPath(tp_strutils::WideToUTF8(unzip.program)))) unzip.program.clear();
  unzip.argumentList = {L"-o", L"-x", archive, L"-d", folder};
  unzip.waitSeconds = seconds;
  unzip.written = folder;
  unzip.mostWritten = 1 << 30;
  return unzip;
}

bool RemoveUsedFiles(const fs::path& path) {
  return AtBoundary(L"BFWPM", __func__, false, [&] {
    // Folders before what they hold. One at a time is open, however deep they lie.
    std::vector<std::string> all = {path};
    // By index, as the list grows while it is walked, which would make iterators invalid.
    for (size_t i = 0; i < all.size(); ++i) {
      // The status of a link itself, so a link to a folder isn't entered.
      if (!fs::is_directory(fs::symlink_status(all[i]))) continue;
      std::error_code ignored;  // the rights may be good enough
      fs::permissions(all[i], fs::perms::owner_all, fs::perm_options::add, ignored);
      for (const fs::path& entry : fs::directory_iterator(all[i])) all.push_back(entry);
    }
    // Backwards, so that a folder is empty when its turn comes: a/b/c, then a/b, then a. The first
    // failure throws, and the boundary answers false.
    for (auto last = all.rbegin(); last != all.rend(); ++last) fs::remove(*last);
    return true;
  });
}

bool HoldsLink(const fs::path& folder) {
  const fs::recursive_directory_iterator files(folder);
  // Stops at the first link. A folder that can't be read throws to the caller, as no boundary
  // stands here.
  return std::any_of(begin(files), end(files),
                     [](const fs::directory_entry& file) { return file.is_symlink(); });
}
