// The version manager's downloads: modules, firmware, images of portable drives, and the
// application itself. The function manager does the work; here its results become those of the
// interface, and go to the server. The operations are those of IVM.

#pragma once

#include <string>

class VersionManager;

class Downloads {
 public:
  // Asks `versions` for its function manager, the server's answers, exchanges and reports. It calls
  // them without a lock of its own.
  explicit Downloads(VersionManager& versions);

  int PrepareModuleStatus();
  int DownloadFeatureFromServer(const std::wstring& url, const std::string& digest);
  int ChangeFeatureFile(bool backup, bool releaseOnly);
  void SetUpdateStatusComplete();
  void DownloadAIMFromServer();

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
  VersionManager& versions_;
};
