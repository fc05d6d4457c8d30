#include "Dev/BL/BFWPM/package_files.h"

#include <algorithm>

#include "Dev/Foun/host.h"
#include "Dev/Foun/texts.h"
#include "mac/process.h"

namespace fs = ghc::filesystem;

bool IsFileName(const std::string& name) {
  return !name.empty() && name != "." && name != ".." && name.find('/') == name.npos;
}

CPLProcessInfo UnzipProcess(const std::wstring& archive, const std::wstring& folder,
                            uint64_t seconds) {
  CPLProcessInfo unzip;
  unzip.program = OSAL::SystemUtilsImplMac::GetUnzipExePath();
  if (!fs::exists(mac::HostPath(tp_strutils::WideToUTF8(unzip.program)))) unzip.program.clear();
  unzip.argumentList = {L"-o", L"-x", archive, L"-d", folder};
  unzip.waitSeconds = seconds;
  return unzip;
}

bool HoldsLink(const fs::path& folder) {
  const fs::recursive_directory_iterator files(folder);
  return std::any_of(begin(files), end(files),
                     [](const fs::directory_entry& file) { return file.is_symlink(); });
}
