// The update of the application itself: its installer is fetched into the folder "Site Link",
// checked, and handed to the system, where the user goes on with it.

#include <regex>

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/BL/VERMGR/downloaded_files.h"
#include "Dev/BL/VERMGR/function_manager.h"
#include "Dev/BL/VERMGR/sign_checker.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/versions.h"
#include "mac/bundle.h"

namespace fs = ghc::filesystem;
using OSAL::SystemUtilsImplMac;
using tp_strutils::UTF8ToWide;

namespace {

constexpr uint64_t kUnzipSeconds = 10;

fs::path InstallerFolder() { return UserDataFolder() / "Site Link"; }

// Whatever lies there is checked together with the next installer, and could refuse it for good.
void ClearInstallerFolder() {
  RemoveUsedFiles(InstallerFolder());
  std::error_code failed;
  fs::create_directory(InstallerFolder(), failed);
  if (failed)
    TP_LOG_AS("TalveronDownload", L"VERMGR", Failure,
              L"Failed to create the dir with error" << failed.value());
}

// Empty when there is none.
fs::path InstallerIn(const fs::path& folder) {
  static const std::regex kInstaller("Orvenda_Talveron_Installer*.pkg");
  if (!fs::is_directory(folder)) return {};
  for (const fs::path& file : fs::directory_iterator(folder))
    if (std::regex_match(file.filename().string(), kInstaller)) return file;
  return {};
}

}  // namespace

eFM_Err FunctionManager::TalveronDownload(const std::wstring& url, std::wstring& folder,
                                          std::wstring& file, const Waiting& waiting) {
  folder = UTF8ToWide(InstallerFolder());
  const std::string name = ArchiveName(url);
  if (name.empty()) return FAIL_DOWNLOAD;
  ClearInstallerFolder();
  // The user interface watches it grow at this place.
  const fs::path archive = InstallerFolder() / name;
  const bool arrived =
      DownloadUntilStopped(kInstallerDownload, __func__, url, archive, waiting, [&](int) {
        std::error_code failed;
        fs::remove(archive, failed);
        if (failed)
          TP_LOG_AS("TalveronDownload", L"VERMGR", Failure,
                    L"Failed to remove dir with error" << failed.value());
        TP_LOG_AS("TalveronDownload", L"VERMGR", Failure,
                  L"Failed to download Talveron, path: " << archive.string());
      });
  if (!arrived) return FAIL_DOWNLOAD;
  file = UTF8ToWide(archive);
  return kDone;
}

eFM_Err FunctionManager::TalveronValidateHash(const std::wstring& file,
                                              const std::vector<unsigned char>& digest) {
  if (HasDigest(SystemUtilsImplMac::MakeNativePath(file), digest)) return kDone;
  TP_LOG(L"VERMGR", Failure, L"Invalid file");
  ClearInstallerFolder();
  return WRONG_DIGEST;
}

bool FunctionManager::IsOlderApplication(const fs::path& installer) const {
  return !installer.empty() && IsOlder(mac::CodeVersion(installer), GetApplication().version);
}

eFM_Err FunctionManager::TalveronUnZip(const std::wstring& archive, const std::wstring& folder) {
  const fs::path file = SystemUtilsImplMac::MakeNativePath(archive);
  const fs::path target = SystemUtilsImplMac::MakeNativePath(folder);
  eFM_Err result = kDone;
  if (ProcessUnzip(file, target, kUnzipSeconds) != kDone) {
    TP_LOG(L"VERMGR", Failure, L"Fail to UNZIP execute_3");
    result = FAIL_UNZIP;
  }
  std::error_code failed;
  fs::remove(file, failed);
  if (failed) TP_LOG(L"VERMGR", Failure, L"Failed to remove dir with error" << failed.value());
  if (!SignCheck(target) || IsOlderApplication(InstallerIn(target))) {
    TP_LOG(L"VERMGR", Failure, L"Fail to check validate sign");
    result = WRONG_SIGNATURE;
  }
  if (result != kDone) ClearInstallerFolder();
  return result;
}

eFM_Err FunctionManager::ExecuteTalveronInstaller(const std::wstring& folder) {
  return AtBoundary(L"VERMGR", __func__, OTHER_FAILURE, [&] {
    constexpr char kFunction[] = "ExecuteTalveronInstaller";
    const fs::path installer = InstallerIn(SystemUtilsImplMac::MakeNativePath(folder));
    CPLProcessInfo open;
    open.program = L"/usr/bin/open";
    open.argumentList = {UTF8ToWide(installer)};
    if (!SignCheckerImplMac().VerifyExecutable(open.argumentList[0]) ||  // it may have waited
        IsOlderApplication(installer)) {
      ClearInstallerFolder();
      return installer.empty() ? NO_INSTALLER : WRONG_SIGNATURE;
    }
    if (platform_ == nullptr) return OTHER_FAILURE;
    const Owned<ICPLSystem> system = Make<ICPLSystem>(*platform_);
    if (!system) {
      TP_LOG_AS(kFunction, L"VERMGR", Failure, L"Failed to create CPL object");
      return OTHER_FAILURE;
    }
    if (system->ExecuteProcessAsUser(open)) return kDone;
    TP_LOG_AS(kFunction, L"VERMGR", Failure, L"Failed to execute the process");
    return OTHER_FAILURE;
  });
}
