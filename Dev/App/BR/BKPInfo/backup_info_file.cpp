/*
 * Keeps one JSON object in a file, with a member for each drive's serial number. Reading takes no
 * lock and turns each record into an AutoBackup. Writing and removing both go through Change,
 * which holds the lock while it reads the text, lets a callback edit the parsed object and
 * replaces the file as a whole.
 */
#include "Dev/App/BR/BKPInfo/backup_info_file.h"

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/whole_file.h"

namespace fs = ghc::filesystem;

namespace {

// The folder belongs to the backup feature, which makes it.
fs::path InfoFile() { return UserDataFolder() / "BR/BKPInfo"; }

// None: it can't be read.
std::optional<std::string> ReadText(const wchar_t* module) {
  const std::optional<std::string> text = ReadWholeFile(InfoFile());
  if (!text) TP_LOG_AS("ReadAutoBackupDetails", module, Failure, "Failed to open backup info file");
  return text;
}

// None: it is damaged.
std::optional<Json::Value> Parsed(const wchar_t* module, const std::string& text) {
  std::optional<Json::Value> root = ParseJson(text);
  // Valid JSON such as [1] counts as damaged too, since the callers look members up by name, which
  // an array doesn't allow.
  if (root && root->isObject()) return root;
  TP_LOG_AS("ReadAutoBackupDetails", module, Failure, "Failed to Parse backup backup info to Json");
  return std::nullopt;
}

// None for a record that is not of the file's form.
std::optional<AutoBackup> Parsed(const Json::Value& record) try {
  // Lookup in a const value adds nothing, and a missing member reads as 0 or false:
  // {"DETAILS":{"FREQUENCY":1}} gives {1, false, 0}. A member of the wrong kind throws, which
  // drops this record alone.
  const Json::Value& details = record["DETAILS"];
  return AutoBackup{details["FREQUENCY"].asInt(), details["IS_FREQUENCY_REACHED"].asBool(),
                    details["RECENT_BKP_TIME"].asUInt64()};
} catch (const Json::Exception&) {
  return std::nullopt;
}

// Lets `change` work on what the file says, and replaces the file. With `create` a missing one is
// as good as an empty list. What `failure` says is logged when the file can't be read.
bool Change(const wchar_t* module, const char* operation, bool create, const char* failure,
            const std::function<void(Json::Value&)>& change) {
  return AtBoundary(module, operation, false, [&] {
    const fs::path file = InfoFile();
    // Taken before the text is read and held until the lambda returns. Otherwise two writers could
    // start from the same text, and the later one would undo the other's change.
    const FileLock lock(file.string() + ".lock");
    std::optional<std::string> text = "{}";
    // Only a file that is absent counts as empty. One that exists but can't be read ends in
    // failure, so its records aren't replaced by an empty list.
    if (!create || fs::exists(file)) text = ReadText(module);
    if (!text) {
      TP_LOG_AS(operation, module, Failure, failure);
      return false;
    }
    std::optional<Json::Value> root = Parsed(module, *text);
    const bool isDamaged = !root;
    if (isDamaged) root = Json::Value(Json::objectValue);
    change(*root);
    // The order matters: without the lock nothing on disk is touched, and a damaged file that
    // can't be put aside isn't overwritten.
    if (lock && (!isDamaged || PutDamagedAside(file)) && ReplaceFile(file, JsonText(*root))) {
      return true;
    }
    TP_LOG_AS(operation, module, Failure, "Failed to create backup info file");
    return false;
  });
}

}  // namespace

std::map<std::string, AutoBackup> BackupInfoFile::ReadAutoBackupDetails() const {
  std::map<std::string, AutoBackup> drives;
  const std::optional<std::string> text = ReadText(module_);
  const std::optional<Json::Value> root = text ? Parsed(module_, *text) : std::nullopt;
  if (!root) return drives;
  for (const std::string& serialNumber : root->getMemberNames()) {
    // A record that doesn't fit is left out, and the other drives are still returned.
    if (const auto backup = Parsed((*root)[serialNumber])) drives[serialNumber] = *backup;
  }
  return drives;
}

bool BackupInfoFile::IsThere() const {
  std::error_code error;
  return fs::exists(InfoFile(), error);
}

bool BackupInfoFile::WriteAutoBackupDetails(const std::string& serialNumber, int frequency,
                                            bool isFrequencyReached,
                                            std::optional<uint64_t> recentBackupTime) const {
  return Change(module_, __func__, true, "Failed to read backup info file", [&](Json::Value& root) {
    // Creates the record and its details if they are missing; members not set below stay as they
    // are.
    Json::Value& details = root[serialNumber]["DETAILS"];
    details["FREQUENCY"] = frequency;
    details["IS_FREQUENCY_REACHED"] = isFrequencyReached;
    // In a new record the key is then absent, which reads back as 0.
    if (recentBackupTime) details["RECENT_BKP_TIME"] = Json::UInt64(*recentBackupTime);
  });
}

bool BackupInfoFile::RemoveAutoBackupInfoFromFile(const std::string& serialNumber) const {
  return Change(module_, __func__, false, "Failed to read auto backup info",
                [&](Json::Value& root) { root.removeMember(serialNumber); });
}
