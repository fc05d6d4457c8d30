// The version manager's downloads: modules, firmware, images of portable drives, and the
// application itself. The function manager does the work; here its results become those of the
// interface, and go to the server. The operations are those of IVM.

#pragma once

#include <mutex>
#include <string>

#include "Dev/BL/VERMGR/function_manager.h"

class VersionManager;

class Downloads {
 public:
  // Asks `versions` for its function manager, the server's answers, exchanges and reports. It calls
  // them without a lock of its own.
  explicit Downloads(VersionManager& versions);

  int PrepareModuleStatus();
  int DownloadFeatureFromServer(const std::wstring& url, const std::string& digest,
                                const Waiting& waiting);
  int ChangeFeatureFile(bool releaseOnly);
  void SetUpdateStatusComplete();
  void DownloadAIMFromServer(const Waiting& waiting);

  std::wstring DownloadFirmwareFromServer(const std::wstring& url, const std::string& digest);
  int DownloadPortableImageFromServer(const std::wstring& url, const std::string& digest,
                                      std::wstring& folder, std::wstring& image);
  int ValidateZipFile(const std::wstring& image, const std::string& digest);

  std::wstring GetTalUpdateURL();
  int GetV1FromServer();
  int DownloadTalveronFromServer();
  int TalveronValidateHash();
  int TalveronUnZip();
  int ExecuteTalveronInstaller();

 private:
  // A module in its staging folder.
  struct Module {
    std::wstring folder, name;
  };
  // The application's installer, as far as it has come.
  struct Installer {
    std::wstring url;
    std::string digest;
    std::wstring folder, archive;
  };

  void SetDetail(eFM_Err result);
  // Without the members that name the update.
  U1_UpdateReqData UpdateRequest() const;
  eFM_Err FetchAndInstall(const V1_UpdateResData& update, const Waiting& waiting);
  void ReportInstaller(const char* function, eFM_Err result);

  template <class T>
  T Copy(const T& value) const {
    std::lock_guard lock(mutex_);
    return value;
  }
  template <class T>
  void Set(T& value, T to) {
    std::lock_guard lock(mutex_);
    value = std::move(to);
  }

  VersionManager& versions_;

  mutable std::mutex mutex_;  // for all below
  Module downloaded_;
  std::wstring installed_;  // the module whose update isn't marked as complete yet
  Installer installer_;
};
