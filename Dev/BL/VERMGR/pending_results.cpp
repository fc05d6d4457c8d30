#include "Dev/BL/VERMGR/pending_results.h"

#include <algorithm>
#include <optional>

#include "Dev/BL/VERMGR/stored_files.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/whole_file.h"

namespace fs = ghc::filesystem;
using Json::Value;

namespace {

constexpr int kOtherRevision = 27;  // the drive still has, or has again, another firmware

fs::path ResultFile(const char* folder) { return UserDataFolder() / folder / "Config"; }
fs::path FirmwareFile() { return ResultFile("FW"); }
fs::path AccelerationFile() { return ResultFile("VARDEN"); }

// None when it can't be read, or says nothing.
std::optional<Value> Read(const fs::path& file, const char* function) {
  const std::optional<std::string> text = ReadWholeFile(file);
  if (!text) {
    TP_LOG_AS(function, L"VERMGR", Failure, L"Failed to open the path, path: " << file.string());
    return {};
  }
  std::optional<Value> value = ParseJson(*text);
  if (value && value->size() > 0) return value;
  TP_LOG_AS(function, L"VERMGR", Failure, L"Fail to parsing 3rd data_" << (value ? 2 : 1));
  return {};
}

bool Write(const fs::path& file, const Value& value, const char* function) {
  MakeFolder(file.parent_path(), function);
  if (ReplaceFile(file, JsonText(value))) return true;
  TP_LOG_AS(function, L"VERMGR", Failure, L"Failed to write the path, path: " << file.string());
  return false;
}

// With its folder, when nothing else lies there.
void Remove(const fs::path& file, const char* function) {
  std::error_code failed;
  fs::remove(file, failed);
  if (!failed) fs::remove(file.parent_path(), failed);
  if (failed) {
    TP_LOG_AS(function, L"VERMGR", Failure,
              L"failed to remove file with error: " << failed.value());
  }
}

bool IsReadable(const Value& entry) {
  return entry.isObject() && entry["SN"].isString() && entry["TARGETVER"].isString() &&
         entry["POC"].isUInt();
}

// Takes the entries for which `isSettled` holds out of the list, and returns the others. The last
// one takes the file with it, since an empty list refuses new ones.
template <class Settled>
Value Settle(const Value& list, const char* function, Settled isSettled) {
  Value left = Json::arrayValue;
  for (const Value& entry : list)
    if (!isSettled(entry)) left.append(entry);
  if (left.empty())
    Remove(FirmwareFile(), function);
  else if (left.size() < list.size())
    Write(FirmwareFile(), left, function);
  return left;
}

// The list without what can't be read, which would stand in the way for good.
Value ReadableEntries(const char* function) {
  const auto lock = FileOperations();
  std::error_code failed;
  if (!fs::exists(FirmwareFile(), failed)) return {};
  const std::optional<Value> list = Read(FirmwareFile(), function);
  if (!list || !list->isArray()) return {};
  return Settle(*list, function, [](const Value& entry) { return !IsReadable(entry); });
}

void TakeOut(const Value& settled, const char* function) {
  const auto lock = FileOperations();
  const std::optional<Value> list = Read(FirmwareFile(), function);
  if (!list || !list->isArray()) return;
  bool found = false;  // of several equal ones the first
  Settle(*list, function, [&](const Value& entry) { return !found && (found = entry == settled); });
}

}  // namespace

void FirmwareResults::Add(const std::string& serialNumber, const std::string& targetRevision,
                          unsigned powerOnCount) {
  constexpr char kFunction[] = "CreateFWUpdateT3File";
  Value entry;
  entry["SN"] = serialNumber;
  entry["TARGETVER"] = targetRevision;
  entry["POC"] = powerOnCount;

  const auto lock = FileOperations();
  Value list = Json::arrayValue;
  std::error_code failed;
  const uintmax_t size = fs::file_size(FirmwareFile(), failed);
  if (!failed && size > 0) {
    const std::optional<Value> old = Read(FirmwareFile(), kFunction);
    if (!old) return;
    list = *old;
  }
  list.append(entry);
  Write(FirmwareFile(), list, kFunction);
}

void FirmwareResults::Check(const std::string& serialNumber, const std::string& firmwareRevision,
                            unsigned powerOnCount, const ReportResult& report) {
  constexpr char kFunction[] = "CheckFWUpdateT3File";
  using tp_strutils::UTF8ToWide;
  if (serverIsAway_) return;
  for (const Value& entry : ReadableEntries(kFunction)) {
    if (entry["SN"].asString() != serialNumber) continue;
    const std::string target = entry["TARGETVER"].asString();
    // A drive without a health record has no count. Its revision tells.
    const bool hasStartedAnew =
        powerOnCount == 0 ? firmwareRevision == target : entry["POC"].asUInt() < powerOnCount;
    if (!hasStartedAnew) continue;  // the new firmware doesn't run yet
    const int detail = firmwareRevision == target ? 0 : kOtherRevision;
    if (!report({UTF8ToWide(serialNumber), UTF8ToWide(firmwareRevision), UTF8ToWide(target),
                 L"FWUP", kFirmwareUpdated, static_cast<int8_t>(detail)})) {
      serverIsAway_ = true;
      return;
    }
    TakeOut(entry, kFunction);
  }
}

void FirmwareResults::EndCheck() {
  constexpr char kFunction[] = "DeleteT3FWFileAndFolder";
  serverIsAway_ = false;
  const auto lock = FileOperations();
  std::error_code failed;
  if (!fs::exists(FirmwareFile(), failed)) return;
  const std::optional<std::string> text = ReadWholeFile(FirmwareFile());
  if (!text) return;  // it may be readable next time
  const std::optional<Value> list = ParseJson(*text);
  if (!list || !list->isArray() || list->empty()) Remove(FirmwareFile(), kFunction);
}

void SetAccelerationResult(const std::string& serialNumber, const std::string& targetVersion,
                           unsigned char state) {
  Value record;
  record["SN"] = serialNumber;
  record["TARGETVER"] = targetVersion;
  record["VARDENSTATE"] = state;
  const auto lock = FileOperations();
  Write(AccelerationFile(), record, "CreateVARDENT3File");
}

void CheckAccelerationResult(const std::string& serialNumber, const std::string& targetVersion,
                             unsigned char stage, const ReportResult& report) {
  constexpr char kFunction[] = "CheckVARDENT3File";
  using tp_strutils::UTF8ToWide;
  if (stage == 0) return SetAccelerationResult(serialNumber, targetVersion, 0);

  auto lock = FileOperations();
  const std::optional<Value> record = Read(AccelerationFile(), kFunction);
  lock.unlock();
  if (!record) return;
  const Value& fields = *record;
  const std::string serial = fields["SN"].asString(), target = fields["TARGETVER"].asString();
  const unsigned state = fields["VARDENSTATE"].asUInt() & 0xFF;
  if (state == 0 && stage == 1) return SetAccelerationResult(serial, target, 1);
  if (state != 1 && !(state == 0 && stage == 3)) return;
  if (!report({UTF8ToWide(serial), L"", UTF8ToWide(target), L"VARDEN", kAccelerationChanged,
               static_cast<int8_t>(stage)}))
    return;
  lock.lock();
  // Meanwhile another update may have begun.
  if (Read(AccelerationFile(), kFunction) == record) Remove(AccelerationFile(), kFunction);
}

void DeleteAccelerationResult() {
  const auto lock = FileOperations();
  Remove(AccelerationFile(), "DeleteT3VARDENFileAndFolder");
}
