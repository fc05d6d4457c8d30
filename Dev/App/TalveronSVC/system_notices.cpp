/*
 * Swaps in the notices of the latest message, and hands out copies of them. The new list is
 * complete before the lock is taken, so a failure on the way leaves the old one untouched.
 */
#include "Dev/App/TalveronSVC/system_notices.h"

#include <exception>
#include <optional>

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVC";
constexpr char kReporter[] = "notifyViewCallbackFunc";

}  // namespace

void SystemNotices::Replace(const std::string& message) try {
  const std::optional<Json::Value> parsed = ParseJson(message);
  if (!parsed) {
    TP_LOG_AS(
        kReporter, kModule, Failure,
        "Failed to parse the message: " << message << ", error code:" << GetTalErrorCode(130));
    return;
  }
  // Null until the first append makes it an array; an empty SYS_NOTICE therefore replaces the old
  // list with null.
  Json::Value notices;
  for (const Json::Value& notice : (*parsed)["SYS_NOTICE"]) notices.append(notice);
  std::lock_guard lock(mutex_);
  // The old list ends up in `notices`, which outlives the lock, so it is freed after the release.
  notices_.swap(notices);
} catch (const std::exception& e) {
  TP_LOG_AS(kReporter, kModule, Failure,
            "Unexpected exception, what: " << e.what() << ", error code:" << GetTalErrorCode(107));
}

Json::Value SystemNotices::Get() const {
  std::lock_guard lock(mutex_);
  return notices_;
}
