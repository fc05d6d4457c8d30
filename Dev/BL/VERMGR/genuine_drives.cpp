#include "Dev/BL/VERMGR/genuine_drives.h"

#include "Dev/BL/VERMGR/stored_files.h"
#include "Dev/Foun/logger.h"

namespace {

// "serial1 revision1 serial2 revision2". Serial numbers may hold blanks themselves.
EncryptedFile RecordFile() { return {ConfigPath("TSACG"), EncryptedFile::kPlain}; }

constexpr char kLookup[] = "CheckAuthenticationFromConfigFile";
constexpr char kRecording[] = "SetAuthenticationInfo";

// What a new pair is written behind. False: the records are there, but can't be read now.
bool ReadOldPairs(const EncryptedFile& file, std::string& pairs) {
  if (!file.Exists()) return true;
  const int result = file.Read(pairs);
  if (result == EncryptedFile::kDone) {
    pairs += ' ';
    return true;
  }
  TP_LOG_AS(kRecording, L"VERMGR", Failure, L"Fail to check ssd info");
  std::error_code failed;
  if (result != EncryptedFile::kDamaged) return false;
  if (file.Remove(failed)) return true;
  TP_LOG_AS(
      kRecording, L"VERMGR", Failure,
      L"Failed to delete the path: " << file.path().string() << L", error: " << failed.value());
  return false;
}

}  // namespace

bool IsRecordedAsGenuine(const std::string& serialNumber, const std::string& firmwareRevision) {
  const auto lock = FileOperations();
  const EncryptedFile file = RecordFile();
  std::error_code failed;
  if (!ghc::filesystem::exists(file.path(), failed)) {
    if (failed)
      TP_LOG_AS(kLookup, L"VERMGR", Failure,
                L"Fail to check file exist with error: " << failed.value());
    TP_LOG_AS(kLookup, L"VERMGR", Failure,
              L"The path is not exist, path: " << file.path().string());
    return false;
  }
  std::string pairs;
  const int result = file.Read(pairs);
  if (result != EncryptedFile::kDone) {
    const bool opened = result == EncryptedFile::kDamaged || result == EncryptedFile::kUnknown;
    TP_LOG_AS(kLookup, L"VERMGR", Failure, L"Fail to check ssd info_" << (opened ? 2 : 1));
    if (result == EncryptedFile::kDamaged && !file.Remove(failed))
      TP_LOG_AS(kLookup, L"VERMGR", Failure,
                L"Fail to remove file exist with error: " << failed.value());
    return false;
  }
  const std::string pair = " " + serialNumber + " " + firmwareRevision + " ";
  return (" " + pairs + " ").find(pair) != std::string::npos;
}

void RecordAsGenuine(const std::string& serialNumber, const std::string& firmwareRevision) {
  TP_LOG_AS(kRecording, L"VERMGR", Info, L"Begin set ssd info");
  const auto lock = FileOperations();
  const EncryptedFile file = RecordFile();
  MakeFolder(file.path().parent_path(), kRecording);
  std::string pairs;
  if (!ReadOldPairs(file, pairs)) return;
  if (file.Write(pairs + serialNumber + " " + firmwareRevision) != EncryptedFile::kDone)
    TP_LOG_AS(kRecording, L"VERMGR", Failure, L"Fail to set ssd info_2");
  TP_LOG_AS(kRecording, L"VERMGR", Info, L"End set ssd info");
}
