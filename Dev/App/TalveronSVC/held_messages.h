// Portable drives that came or left while an operation ran: what the portable-drive feature is to
// hear of them waits here until it has ended. Each is known by its device text. Any thread may call.

#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>

class HeldMessages {
 public:
  // The first message of a device stays.
  void Hold(const std::string& device, const std::string& message);
  // Takes one out, if it is still there.
  std::optional<std::string> Take(const std::string& device);
  // Takes all of them out, by their devices.
  std::map<std::string, std::string> TakeAll();

 private:
  std::mutex mutex_;
  std::map<std::string, std::string> messages_;
};
