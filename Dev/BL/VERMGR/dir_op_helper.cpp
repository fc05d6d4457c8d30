#include "Dev/BL/VERMGR/dir_op_helper.h"

#include <algorithm>

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/BL/VERMGR/downloaded_files.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"

namespace fs = ghc::filesystem;

bool DirOpHelper::CreateDir(const std::wstring& path) {
  const bool known = std::any_of(folders_.begin(), folders_.end(), [&](const std::wstring& folder) {
    return tp_strutils::StrCmpICase(folder.c_str(), path.c_str()) == 0;
  });
  if (!known) folders_.push_back(path);

  return AtBoundary(L"VERMGR", __func__, false, [&] {
    const fs::path folder = OSAL::SystemUtilsImplMac::MakeNativePath(path);
    if (fs::is_directory(folder)) {
      TP_LOG_AS("CreateDir", L"VERMGR", Info, L"already exists, path: " << path);
      return true;
    }
    if (fs::create_directories(folder)) return true;
    TP_LOG_AS("CreateDir", L"VERMGR", Failure, L"Failed to create the directory, path: " << path);
    return false;
  });
}

void DirOpHelper::Release() {
  for (const std::wstring& folder : folders_) {
    if (!RemoveUsedFiles(OSAL::SystemUtilsImplMac::MakeNativePath(folder)))
      TP_LOG(L"VERMGR", Failure, L"Failed to delete the directory, path: " << folder);
  }
  folders_.clear();
}
