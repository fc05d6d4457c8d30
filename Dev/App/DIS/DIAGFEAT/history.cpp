/*
 * Keeps one entry for each pair of model and serial number in a JSON file, and sets its time anew
 * at each call. The whole file is read, checked, changed in memory and replaced, so the entries of
 * other drives are carried over.
 */
#include "Dev/App/DIS/DIAGFEAT/history.h"

#include <algorithm>
#include <cerrno>

#include "Dev/App/DIS/DIAGFEAT/log.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/whole_file.h"
#include "mac/clock.h"

namespace fs = ghc::filesystem;

namespace {

constexpr char kEntries[] = "DIS_HISTORY";

fs::path Folder() { return UserDataFolder() / "DIS"; }

bool IsHistory(const Json::Value& json) {
  if (!json.isObject()) return false;
  const Json::Value& entries = json[kEntries];
  // A missing list is fine, since Enter makes it. Entries must be objects, or looking up a key in
  // them would throw.
  return entries.isNull() ||
         (entries.isArray() && std::all_of(entries.begin(), entries.end(),
                                           [](const auto& entry) { return entry.isObject(); }));
}

void Enter(Json::Value& entries, const IDIComm& drive) {
  const std::string model = drive.GetModelName(), serial = drive.GetSerialNo();
  const auto same = std::find_if(entries.begin(), entries.end(), [&](const Json::Value& entry) {
    return entry["MN"] == model && entry["SN"] == serial;
  });
  // Appending to a null value makes it an array, so this also works for a new file.
  Json::Value& entry = same != entries.end() ? *same : entries.append(Json::Value());
  entry["MN"] = model;
  entry["SN"] = serial;
  entry["Timestamp"] = Json::UInt64(mac::Now().time_since_epoch() / std::chrono::seconds(1));
}

}  // namespace

bool UpdateLastRunHistory(const IDIComm& drive) try {
  const auto fail = [](const std::string& text, unsigned code) {
    TP_LOG_AS("UpdateLastRunHistory", kModule, Failure,
              text << ", error code:" << GetTalErrorCode(code));
    return false;
  };
  const fs::path folder = Folder(), file = folder / "DIS_History.txt";
  std::error_code error;
  fs::create_directories(folder, error);
  // Decides by the folder itself, as one that was there before is no error.
  if (!fs::is_directory(folder)) {
    return fail("Failed to create the directory, error: " + std::to_string(error.value()), 105);
  }

  Json::Value history;
  if (fs::exists(file)) {
    const auto text = ReadWholeFile(file);
    // Ends here without writing, since a new file would lose the entries that couldn't be read.
    if (!text) return fail("Failed to read history", 106);
    const auto parsed = ParseJson(*text);
    if (parsed && IsHistory(*parsed)) {
      history = *parsed;
    } else if (fail("Failed to parse", 107); !PutDamagedAside(file)) {
      return false;
    }
  }
  Enter(history[kEntries], drive);
  return ReplaceFile(file, JsonText(history)) || fail("Failed to write history", 108);
} catch (const std::exception& e) {
  TP_LOG(
      kModule, Failure,
      L"Unexpected JSON exception, what:" << e.what() << L", error code:" << GetTalErrorCode(102));
  return false;
}
