// Nothing can be downloaded yet: each operation answers with its failure.

#include "Dev/BL/VERMGR/downloads.h"

#include "Dev/BL/VERMGR/manager.h"

Downloads::Downloads(VersionManager& versions) : versions_(versions) {}

int Downloads::PrepareModuleStatus() {
  FunctionManager& functions = versions_.functions();
  functions.CheckRollbackModuleBeforeFirstScan();
  return functions.CheckRollbackFWModuleBeforeFirstScan() ? 1 : 2;
}

int Downloads::DownloadFeatureFromServer(const std::wstring&, const std::string&) { return 2; }
int Downloads::ChangeFeatureFile(bool, bool) { return 2; }
void Downloads::SetUpdateStatusComplete() {}
void Downloads::DownloadAIMFromServer() {}

std::wstring Downloads::DownloadFirmwareFromServer(const std::wstring&, const std::string&) {
  return {};
}
int Downloads::DownloadPortableImageFromServer(const std::wstring&, const std::string&,
                                               std::wstring&, std::wstring&) {
  return 2;
}
int Downloads::ValidateZipFile(const std::wstring&, const std::string&) { return 2; }

std::wstring Downloads::GetTalUpdateURL() { return {}; }
int Downloads::GetV1FromServer() { return 2; }
int Downloads::DownloadTalveronFromServer() { return 2; }
int Downloads::TalveronValidateHash() { return 8; }
int Downloads::TalveronUnZip() { return 9; }
int Downloads::ExecuteTalveronInstaller() { return 2; }
