#include "Dev/BL/VERMGR/stored_files.h"

#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"

namespace fs = ghc::filesystem;

fs::path ConfigPath(const char* name) {
  using OSAL::SystemUtilsImplMac;
  const std::wstring folder = SystemUtilsImplMac::GetSVCRunningDir() + L"Config";
  return SystemUtilsImplMac::MakeNativePath(folder) / name;
}

std::unique_lock<std::mutex> FileOperations() {
  static std::mutex mutex;
  return std::unique_lock(mutex);
}

void MakeFolder(const fs::path& folder, const char* function) {
  std::error_code failed;
  const auto log = [&](const char* failure) {
    if (failed)
      TP_LOG_AS(function, L"VERMGR", Failure, failure << " with error: " << failed.value());
  };
  // is_directory alone would take a missing folder for an error.
  if (fs::exists(folder, failed) && fs::is_directory(folder, failed)) return;
  log("failed to check directory exist");
  fs::create_directories(folder, failed);
  log("failed to create directories");
}
