#include "Dev/BL/VERMGR/cached_configuration.h"

#include "Dev/BL/VERMGR/stored_files.h"
#include "Dev/Foun/logger.h"

namespace {

EncryptedFile ConfigFile() { return {ConfigPath("TLCG"), EncryptedFile::kConfiguration}; }

}  // namespace

void WriteConfigFile(const std::string& answer) {
  const auto lock = FileOperations();
  const EncryptedFile file = ConfigFile();
  MakeFolder(file.path().parent_path(), __func__);
  if (file.Write(answer) == EncryptedFile::kDone) return;
  TP_LOG(L"VERMGR", Failure, L"Fail to check config");
  TP_LOG(L"VERMGR", Progress, L"Fail to encryption config");
}

bool ReadConfigFile(const std::function<bool(const std::string&)>& parse) {
  TP_LOG(L"VERMGR", Info, L"Begin check config");
  const auto lock = FileOperations();
  const EncryptedFile file = ConfigFile();
  std::string answer;
  const int result = file.Read(answer);
  if (result == EncryptedFile::kDone) {
    const bool parsed = parse(answer);
    if (!parsed) TP_LOG(L"VERMGR", Failure, L"Fail to parsing config");
    TP_LOG(L"VERMGR", Info, L"End check config");
    return parsed;
  }
  TP_LOG(L"VERMGR", Failure, L"Fail to check config");
  TP_LOG(L"VERMGR", Progress, L"Fail to decryption config");
  std::error_code failed;
  if (result == EncryptedFile::kDamaged && !file.Remove(failed))
    TP_LOG(L"VERMGR", Failure, L"Failed to remove file with error: " << failed.value());
  return false;
}
