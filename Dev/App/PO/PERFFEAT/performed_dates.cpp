#include "Dev/App/PO/PERFFEAT/performed_dates.h"

#include <iomanip>
#include <sstream>

#include "Dev/App/PO/PERFFEAT/log.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/whole_file.h"
#include "mac/clock.h"

namespace {

namespace fs = ghc::filesystem;

constexpr char STR_HISTORY_SERIAL_NO[] = "SN", STR_HISTORY_DATE[] = "DATE";

// Makes its folder. Empty, and logged, when that can't be done.
fs::path _GetPORecordFilePath() {
  const fs::path folder = UserDataFolder() / "PO";
  std::error_code error;
  if (!fs::exists(folder, error) && !error) fs::create_directories(folder, error);
  if (!error) return folder / "PO_LOG.txt";
  TP_LOG(
      kModule, Progress,
      "Failed to create directory. path [ " << folder.string() << "] with error " << error.value());
  return {};
}

std::string _GetCurrentDateTime() {
  time_t now = mac::Now().time_since_epoch() / std::chrono::seconds(1);
  tm local{};
  OSAL::SystemUtilsImplMac::GetLocalTime(now, local);
  std::ostringstream text;
  text.imbue(std::locale::classic());
  text << std::put_time(&local, "%Y-%m-%d %X");
  return text.str();
}

}  // namespace

void PerformedDates::_ReadLastPerformedDate() {
  const fs::path file = _GetPORecordFilePath();
  const auto text = file.empty() ? std::nullopt : ReadWholeFile(file);
  std::error_code error;
  isUnread_ = !text && (fs::exists(file, error) || error);
  const auto entries = text ? ParseJson(*text) : std::nullopt;
  isDamaged_ = text && !(entries && entries->isArray());
  if (!text || isDamaged_) return;
  for (const Json::Value& entry : *entries) {
    // One that was damaged costs only itself.
    AtBoundary(kModule, __func__, [&] {
      const std::string date = entry[STR_HISTORY_DATE].asString();
      dates_[entry[STR_HISTORY_SERIAL_NO].asString()] = date;
    });
  }
}

void PerformedDates::_RecordLastPerformedDate(const std::string& serialNumber) {
  if (isUnread_) _ReadLastPerformedDate();
  const fs::path file = _GetPORecordFilePath();
  if (file.empty() || isUnread_ || (isDamaged_ && !PutDamagedAside(file))) return;
  isDamaged_ = false;
  dates_[serialNumber] = _GetCurrentDateTime();
  Json::Value entries;
  for (const auto& [serial, date] : dates_) {
    Json::Value& entry = entries.append(Json::objectValue);
    entry[STR_HISTORY_SERIAL_NO] = serial;
    entry[STR_HISTORY_DATE] = date;
  }
  if (!ReplaceFile(file, JsonText(entries) + "\n")) {
    TP_LOG(kModule, Failure, "Failed to write " << file.string());
  }
}
