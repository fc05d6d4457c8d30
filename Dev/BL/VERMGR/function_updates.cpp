// Fetching and installing. Nothing can be fetched yet: each operation answers as after a failed
// download.

#include "Dev/BL/VERMGR/function_manager.h"

void FunctionManager::UpdateCoreFunction(const IRMessage&) { languageUpdated_ = false; }

void FunctionManager::SetUpdateFunction(const IRMessage&) {}

void FunctionManager::GetAIMFunctionList(const IRMessage&,
                                         std::vector<std::pair<_T3DataSet, U1_UpdateReqData>>&) {}

eFM_Err FunctionManager::FunctionDownloadAndUnzipExecute(const std::wstring&, const std::string&,
                                                         std::wstring&, std::wstring&) {
  return FAIL_DOWNLOAD;
}

eFM_Err FunctionManager::FunctionAllocateExecute(const std::wstring&, const std::wstring&, bool,
                                                 bool) {
  return NO_STAGED_FILES;
}

bool FunctionManager::CheckRollbackModuleBeforeFirstScan() { return true; }
bool FunctionManager::CheckRollbackFWModuleBeforeFirstScan() { return true; }

eFM_Err FunctionManager::FirmwareDownloadAndUnzipExecute(const std::wstring&, const std::string&,
                                                         std::wstring&) {
  return FAIL_DOWNLOAD;
}

eFM_Err FunctionManager::DownloadAndValidateZipFile(const std::wstring&, const std::string&,
                                                    std::wstring&, std::wstring&) {
  return FAIL_DOWNLOAD;
}

eFM_Err FunctionManager::ValidateZipFile(const std::wstring&, const std::string&) {
  return WRONG_DIGEST;
}

eFM_Err FunctionManager::TalveronDownload(const std::wstring&, std::wstring&, std::wstring&) {
  return FAIL_DOWNLOAD;
}

eFM_Err FunctionManager::TalveronValidateHash(const std::wstring&,
                                              const std::vector<unsigned char>&) {
  return WRONG_DIGEST;
}

eFM_Err FunctionManager::TalveronUnZip(const std::wstring&, const std::wstring&) {
  return FAIL_UNZIP;
}

eFM_Err FunctionManager::ExecuteTalveronInstaller(const std::wstring&) { return NO_INSTALLER; }
