#include "Dev/BL/VERMGR/genuine_drives.h"

#include <algorithm>
#include <vector>

#include "Dev/BL/VERMGR/stored_files.h"
#include "Dev/Foun/logger.h"

namespace {

// "serial1 revision1 serial2 revision2". Serial numbers may hold blanks themselves.
EncryptedFile RecordFile() { return {ConfigPath("TSACG"), EncryptedFile::kPlain}; }

bool Holds(const std::string& pairs, const std::string& pair) {
  return (" " + pairs + " ").find(" " + pair + " ") != std::string::npos;
}

// What this process has recorded, whether the file took it or not: the disk may be full, or the
// file another user's.
std::vector<std::string>& Proved() {
  static std::vector<std::string> pairs;
  return pairs;
}

constexpr char kLookup[] = "CheckAuthenticationFromConfigFile";
constexpr char kRecording[] = "SetAuthenticationInfo";

}  // namespace

bool IsRecordedAsGenuine(const std::string& serialNumber, const std::string& firmwareRevision) {
  const std::string pair = serialNumber + " " + firmwareRevision;
  const auto lock = FileOperations();
  if (std::count(Proved().begin(), Proved().end(), pair) != 0) return true;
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
  return Holds(pairs, pair);
}

void RecordAsGenuine(const std::string& serialNumber, const std::string& firmwareRevision) {
  TP_LOG_AS(kRecording, L"VERMGR", Info, L"Begin set ssd info");
  const auto lock = FileOperations();
  const EncryptedFile file = RecordFile();
  MakeFolder(file.path().parent_path(), kRecording);
  std::string pairs;
  if (file.Exists() && file.Read(pairs) != EncryptedFile::kDone)
    TP_LOG_AS(kRecording, L"VERMGR", Failure, L"Fail to check ssd info");
  Proved().push_back(serialNumber + " " + firmwareRevision);
  for (const std::string& pair : Proved()) {
    if (!Holds(pairs, pair)) pairs += (pairs.empty() ? "" : " ") + pair;
  }
  if (file.Write(pairs) != EncryptedFile::kDone)
    TP_LOG_AS(kRecording, L"VERMGR", Failure, L"Fail to set ssd info_2");
  TP_LOG_AS(kRecording, L"VERMGR", Info, L"End set ssd info");
}
