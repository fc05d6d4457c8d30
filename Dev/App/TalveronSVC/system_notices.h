// The system notices that the UI manager reported last. Any thread may call.

#pragma once

#include <json/json.h>

#include <mutex>
#include <string>

class SystemNotices {
 public:
  // Takes the list out of the UI manager's message. One that can't be read is logged, and the old
  // list stays.
  void Replace(const std::string& message);
  // An array; null before the first notice, and when there are none.
  Json::Value Get() const;

 private:
  mutable std::mutex mutex_;
  Json::Value notices_;
};
