// Downloads of modules, firmware and images for portable drives. Each is checked before anything
// else is done with it, and one that fails leaves nothing behind.

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/BL/SRVCOMM/fetch_file.h"
#include "Dev/BL/VERMGR/downloaded_files.h"
#include "Dev/BL/VERMGR/file_replacement.h"
#include "Dev/BL/VERMGR/function_manager.h"
#include "Dev/BL/VERMGR/sign_checker.h"
#include "Dev/BL/VERMGR/stored_files.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/user_data.h"

namespace fs = ghc::filesystem;
using OSAL::SystemUtilsImplMac;
using tp_strutils::UTF8ToWide;
using tp_strutils::WideToUTF8;

namespace {

constexpr int kTries = 7;
constexpr uint64_t kUnzipSeconds = 5;

// What lies in the folder itself and has this text in its name.
std::vector<fs::path> Find(const fs::path& folder, const char* text) {
  std::vector<fs::path> found;
  for (const fs::path& file : fs::directory_iterator(folder))
    if (file.filename().string().find(text) != std::string::npos) found.push_back(file.filename());
  return found;
}

// The libraries that came with firmware. Newer ones can flash it, too.
eFM_Err ApplyFirmwareModule(const fs::path& folder) {
  const auto lock = FileOperations();
  const eFM_Err result =
      FileReplacement(LibrariesFolder(), "Firmware").Run(folder, Find(folder, ".dylib"));
  if (result == WRONG_VERSION) return kDone;
  return result == NO_BACKUP_FOLDER || result == FAIL_BACKUP ? OLD_FILE_STAYS : result;
}

}  // namespace

// The steps.

bool FunctionManager::DownloadForServer(const std::wstring& url, const fs::path& file,
                                        const Waiting& waiting) const {
  constexpr char kFunction[] = "DownloadForServer";
  return AtBoundary(L"VERMGR", kFunction, false, [&] {
    if (platform_ == nullptr) return false;
    const char* failure = FetchFile(platform_, WideToUTF8(url), file, kLargestDownload, waiting);
    if (failure != nullptr) TP_LOG_AS(kFunction, L"VERMGR", Failure, failure);
    return failure == nullptr;
  });
}

bool FunctionManager::Download(const std::wstring& url, const fs::path& file,
                               const Waiting& waiting, const Failed& failed,
                               const std::function<bool()>& goOn) const {
  for (int i = 1; i <= kTries && (!goOn || goOn()); ++i) {
    if (DownloadForServer(url, file, waiting)) return true;
    failed(i);
    if (waiting.Left().count() == 0) return false;
  }
  return false;
}

bool FunctionManager::DownloadUntilStopped(GivenUp download, const char* function,
                                           const std::wstring& url, const fs::path& file,
                                           const Waiting& waiting, const Failed& failed) {
  std::atomic<bool>& retry = retry_[download];
  bool stopped = false;
  const bool arrived = Download(url, file, waiting, failed, [&] { return !(stopped = !retry); });
  retry = true;  // a stop is for one download
  if (stopped) TP_LOG_AS(function, L"VERMGR", Info, L"Retry not needed, breaking from here");
  return arrived || stopped;
}

eFM_Err FunctionManager::ProcessUnzip(const fs::path& archive, const fs::path& folder,
                                      uint64_t seconds) const {
  CPLProcessInfo unzip = UnzipProcess(UTF8ToWide(archive), UTF8ToWide(folder), seconds);
  if (unzip.program.empty()) {
    TP_LOG(L"VERMGR", Failure, L"UNZIP Target path not exists");
    return NO_UNZIP_PROGRAM;
  }
  if (platform_ == nullptr) return FAIL_UNZIP;
  const Owned<ICPLSystem> system = Make<ICPLSystem>(*platform_);
  if (!system) TP_LOG(L"VERMGR", Failure, L"Failed to create CPL object");
  if (!system || !system->ExecuteProcess(unzip, nullptr)) return FAIL_UNZIP;
  TidyUnpacked(folder);
  return kDone;
}

eFM_Err FunctionManager::Unpack(const char* function, const fs::path& archive,
                                const std::string& digest, const fs::path& folder,
                                const char* unzipFailure) const {
  const auto failure = [&](eFM_Err result, const char* text) {
    TP_LOG_AS(function, L"VERMGR", Failure, text);
    return result;
  };
  if (!HasDigest(archive, digest)) return failure(WRONG_DIGEST, "Invalid file");
  const eFM_Err unzipped = ProcessUnzip(archive, folder, kUnzipSeconds);
  if (unzipped == NO_UNZIP_PROGRAM) return failure(unzipped, "Unzip image was deleted");
  if (unzipped != kDone) return failure(unzipped, unzipFailure);
  if (!SignCheck(folder)) return failure(WRONG_SIGNATURE, "Fail to check validate sign");
  return kDone;
}

eFM_Err FunctionManager::ValidateZipFile(const std::wstring& file, const std::string& digest) {
  if (HasDigest(SystemUtilsImplMac::MakeNativePath(file), digest)) return kDone;
  TP_LOG(L"VERMGR", Failure, L"Invalid file downloaded, file : " << file);
  return WRONG_DIGEST;
}

// Modules.

eFM_Err FunctionManager::FunctionDownloadAndUnzipExecute(const std::wstring& url,
                                                         const std::string& digest,
                                                         std::wstring& folder, std::wstring& module,
                                                         const Waiting& waiting) {
  const std::string archive = ArchiveName(url);
  const std::string name = archive.substr(0, archive.find('.'));
  folder = SystemUtilsImplMac::GetCurrentExeDir();
  module = UTF8ToWide(name);
  if (name.empty()) return FAIL_DOWNLOAD;
  const eFM_Err result = AtBoundary(L"VERMGR", __func__, UNEXPECTED,
                                    [&] { return FetchModule(url, digest, name, waiting); });
  if (result == kDone) return kDone;
  const auto lock = FileOperations();
  directories_.Release();
  return result;
}

eFM_Err FunctionManager::FetchModule(const std::wstring& url, const std::string& digest,
                                     const std::string& module, const Waiting& waiting) {
  constexpr char kFunction[] = "FunctionDownloadAndUnzipExecute";
  const fs::path staging = LibrariesFolder() / (module + kStagingMark);
  const fs::path archives = LibrariesFolder() / kArchives;
  {
    const auto lock = FileOperations();
    // What lies there would be installed, too.
    if (!RemoveUsedFiles(staging) || !directories_.CreateDir(UTF8ToWide(staging)))
      return NO_STAGING_FOLDER;
    if (!directories_.CreateDir(UTF8ToWide(archives))) return NO_ARCHIVE_FOLDER;
  }
  const fs::path archive = archives / ArchiveName(url);
  const bool arrived = Download(url, archive, waiting, [&](int) {
    TP_LOG_AS(kFunction, L"VERMGR", Failure,
              L"Failed to download the function, path: " << archive.string());
  });
  if (!arrived) return FAIL_DOWNLOAD;
  return Unpack(kFunction, archive, digest, staging, "Fail to UNZIP execute_2");
}

// Firmware of internal drives.

eFM_Err FunctionManager::FirmwareDownloadAndUnzipExecute(const std::wstring& url,
                                                         const std::string& digest,
                                                         std::wstring& package,
                                                         const Waiting& waiting) {
  const fs::path folder = UserDataFolder() / (std::string("Firmware") + kStagingMark);
  std::error_code failed;
  // An old package could be taken for the new one.
  if (!RemoveUsedFiles(folder)) return OLD_ARCHIVE_STAYS;
  fs::create_directory(folder, failed);
  if (failed) {
    TP_LOG(L"VERMGR", Failure,
           L"Failed to create the directory, path: " << folder.string() << L", error: "
                                                     << failed.value());
    return NO_STAGING_FOLDER;
  }
  const eFM_Err result = AtBoundary(L"VERMGR", __func__, UNEXPECTED, [&] {
    return FetchFirmware(url, digest, folder, package, waiting);
  });
  if (result != kDone) RemoveUsedFiles(folder);
  return result;
}

eFM_Err FunctionManager::FetchFirmware(const std::wstring& url, const std::string& digest,
                                       const fs::path& folder, std::wstring& package,
                                       const Waiting& waiting) const {
  constexpr char kFunction[] = "FirmwareDownloadAndUnzipExecute";
  const fs::path name = ArchiveName(url);
  const bool arrived = !name.empty() && Download(url, folder / name, waiting, [&](int) {
    TP_LOG_AS(kFunction, L"VERMGR", Failure,
              L"Failed to download the firmware image, path: " << (folder / name).string());
  });
  if (!arrived) return FAIL_DOWNLOAD;

  // Beside the folder, since a package in it may bear the archive's own name.
  const fs::path archive = folder.string() + ".zip";
  std::error_code failed;
  fs::rename(folder / name, archive, failed);  // what isn't there shows at its digest
  const eFM_Err unpacked = Unpack(kFunction, archive, digest, folder, "Failed to UNZIP execute_1");
  fs::remove(archive, failed);
  if (unpacked != kDone) return unpacked;
  if (failed) {
    TP_LOG_AS(kFunction, L"VERMGR", Failure, L"Failed to delete the zip file");
    return ARCHIVE_STAYS;
  }

  const std::vector<fs::path> packages = Find(folder, ".zip");
  if (packages.empty()) return NO_STAGED_FILES;
  const eFM_Err applied = ApplyFirmwareModule(folder);
  if (applied != kDone) {
    TP_LOG_AS(kFunction, L"VERMGR", Failure, L"Failed to copy the module");
    return applied;
  }
  package = UTF8ToWide(folder / packages.front());
  return kDone;
}

// Images for portable drives. They stay packed, and beside what else lies in their folder.

eFM_Err FunctionManager::DownloadAndValidateZipFile(const std::wstring& url,
                                                    const std::string& digest, std::wstring& folder,
                                                    std::wstring& file, const Waiting& waiting) {
  const fs::path images = UserDataFolder() / "B0ED1BB6-0C9B-467B-AA1A-D27AE44DCEBA";
  folder = UTF8ToWide(images) + L"/";
  const std::string name = ArchiveName(url);
  if (name.empty()) return FAIL_DOWNLOAD;
  std::error_code failed;
  fs::create_directory(images, failed);
  if (failed) {
    TP_LOG(L"VERMGR", Failure,
           L"Failed to create the base directory with error:" << failed.value());
    return NO_STAGING_FOLDER;
  }
  const fs::path image = images / name;
  file = UTF8ToWide(image);
  fs::remove(image, failed);
  if (failed) {
    TP_LOG(L"VERMGR", Failure, L"Failed to delete the file, path: " << file);
    return OLD_ARCHIVE_STAYS;
  }
  const eFM_Err result = FetchImage(url, digest, image, waiting);
  if (result == kDone) return kDone;
  RemoveUsedFiles(images);
  TP_LOG(L"VERMGR", Failure, L"returning fail to download");
  return result;
}

eFM_Err FunctionManager::FetchImage(const std::wstring& url, const std::string& digest,
                                    const fs::path& image, const Waiting& waiting) {
  constexpr char kFunction[] = "DownloadAndValidateZipFile";
  const bool arrived =
      DownloadUntilStopped(kImageDownload, kFunction, url, image, waiting, [&](int tries) {
        TP_LOG_AS(kFunction, L"VERMGR", Failure,
                  L"Failed to download, try count: " << tries << L", url: " << url);
      });
  if (!arrived) {
    TP_LOG_AS(kFunction, L"VERMGR", Failure, L"eFM_Err::FAIL_DOWNLOAD");
    return FAIL_DOWNLOAD;
  }
  if (HasDigest(image, digest)) return kDone;
  TP_LOG_AS(kFunction, L"VERMGR", Failure, L"Invalid file downloaded");
  return WRONG_DIGEST;
}
