// Puts downloaded modules in place, and repairs what a sudden end of the service has left.

#include <algorithm>

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/BL/VERMGR/downloaded_files.h"
#include "Dev/BL/VERMGR/file_replacement.h"
#include "Dev/BL/VERMGR/function_manager.h"
#include "Dev/BL/VERMGR/sign_checker.h"
#include "Dev/BL/VERMGR/stored_files.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/versions.h"
#include "mac/bundle.h"

namespace fs = ghc::filesystem;

namespace {

constexpr char kMigration[] = "MigrationService";  // a module in a folder of its own

bool EndsWith(const fs::path& file, std::string_view end) {
  const std::string name = tp_strutils::LowerCase(file.filename());
  return name.size() >= end.size() && name.compare(name.size() - end.size(), end.size(), end) == 0;
}

// Without a version of their own, libraries and add-ons could be replaced by any older ones.
eFM_Err CheckVersions(const fs::path& staged, const std::vector<fs::path>& files,
                      const std::string& expected) {
  for (const fs::path& file : files) {
    const bool isLibrary = EndsWith(file, "dylib");
    if (!isLibrary && !EndsWith(file, ".node")) continue;
    // Those of the migration service have versions of their own.
    if (file.parent_path().filename() == kMigration) continue;
    const std::string version = mac::CodeVersion(staged / file);
    if (version.empty()) {
      TP_LOG_AS("ApplyNewFiles", L"VERMGR", Failure,
                L"Failed to get version information, path: " << file.string());
      return NO_VERSION;
    }
    if (isLibrary && IsOlder(version, expected)) {
      TP_LOG_AS(
          "ApplyNewFiles", L"VERMGR", Failure,
          L"Target version is invalid, expected ver: " << expected << L", actual: " << version);
      return WRONG_VERSION;
    }
  }
  return kDone;
}

// The module's folder was packed, not what is in it: nobody would look for its libraries there.
bool IsPackedAsFolder(const std::vector<fs::path>& files, const std::string& module) {
  const auto isInside = [&](const fs::path& file) { return *file.begin() == module; };
  const auto isLibrary = [&](const fs::path& file) {
    return file.parent_path() == module && EndsWith(file, ".dylib");
  };
  return module != kMigration && std::all_of(files.begin(), files.end(), isInside) &&
         std::any_of(files.begin(), files.end(), isLibrary);
}

}  // namespace

eFM_Err FunctionManager::FunctionAllocateExecute(const std::wstring& folder,
                                                 const std::wstring& module, bool releaseOnly) {
  if (folder.empty() && !releaseOnly) return NO_FOLDER;
  const auto lock = FileOperations();
  const eFM_Err result = releaseOnly ? kDone : AtBoundary(L"VERMGR", __func__, UNEXPECTED, [&] {
    return Allocate(tp_strutils::WideToUTF8(folder), tp_strutils::WideToUTF8(module));
  });
  directories_.Release();
  if (result != kDone) TP_LOG(L"VERMGR", Progress, L"file allocation error, function :" << module);
  return result;
}

eFM_Err FunctionManager::Allocate(const fs::path& libraries, const std::string& module) const {
  constexpr char kFunction[] = "FunctionAllocateExecute";
  const fs::path staged = libraries / (module + kStagingMark);
  if (!fs::is_directory(staged)) {
    TP_LOG_AS(kFunction, L"VERMGR", Failure,
              L"directory path is not exist, path: " << staged.string());
    return NOTHING_STAGED;
  }
  const std::optional<std::string> version = OfferedVersion(module);
  if (!version) {
    TP_LOG_AS(kFunction, L"VERMGR", Failure,
              L"Failed to find function information list from server");
    return UNKNOWN_FUNCTION;
  }
  const std::vector<fs::path> files = FindAllFileAndDir(staged);
  if (files.empty() || IsPackedAsFolder(files, module)) {
    TP_LOG_AS(kFunction, L"VERMGR", Failure, L"File list to update is empty");
    return NO_STAGED_FILES;
  }
  if (!SignCheck(staged)) return WRONG_SIGNATURE;  // it may have waited for long
  const eFM_Err checked = CheckVersions(staged, files, *version);
  return checked != kDone ? checked : FileReplacement(libraries, module).Run(staged, files);
}

std::optional<std::string> FunctionManager::OfferedVersion(const std::string& module) const {
  std::lock_guard lock(mutex_);
  const auto find = [&](auto fits) -> std::optional<std::string> {
    for (const BaseFunctionInfo& function : serverFunctions_)
      if (fits(function.func)) return function.version;
    return {};
  };
  const auto itself = find([&](const std::string& name) {
    return name == module || (module == "Language" && name == "LANGUAGE");
  });
  if (itself || module.empty()) return itself;
  return find([&](const std::string& name) { return name.find(module) != std::string::npos; });
}

bool FunctionManager::CheckRollbackModuleBeforeFirstScan() {
  return AtBoundary(L"VERMGR", __func__, false, [] {
    const auto lock = FileOperations();
    const bool whole = FileReplacement::RollbackAll(LibrariesFolder());
    for (const fs::path& entry : EntriesOf(LibrariesFolder())) {
      const std::string name = entry.filename();
      if (name.find(kStagingMark) != std::string::npos || name == kArchives) RemoveUsedFiles(entry);
    }
    return whole;
  });
}

bool FunctionManager::CheckRollbackFWModuleBeforeFirstScan() {
  return AtBoundary(L"VERMGR", __func__, false, [] {
    if (!fs::exists(UserDataFolder())) return true;
    bool whole = true;
    for (const fs::path& entry : EntriesOf(UserDataFolder())) {
      if (entry.filename().string().find(kStagingMark) != std::string::npos)
        whole = RemoveUsedFiles(entry) && whole;
    }
    return whole;
  });
}
