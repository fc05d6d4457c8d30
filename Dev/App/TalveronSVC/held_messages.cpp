/*
 * Keeps one waiting message for each device in a map behind a mutex.
 */
#include "Dev/App/TalveronSVC/held_messages.h"

#include <utility>

void HeldMessages::Hold(const std::string& device, const std::string& message) {
  std::lock_guard lock(mutex_);
  messages_.try_emplace(device, message);
}

std::optional<std::string> HeldMessages::Take(const std::string& device) {
  std::lock_guard lock(mutex_);
  // Finding and removing are one step under the lock, so two threads can't both get it.
  auto node = messages_.extract(device);
  if (node.empty()) return std::nullopt;
  return std::move(node.mapped());
}

std::map<std::string, std::string> HeldMessages::TakeAll() {
  std::lock_guard lock(mutex_);
  return std::exchange(messages_, {});
}
