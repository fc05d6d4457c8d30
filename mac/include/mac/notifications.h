// Notifications to every observer of a name in every process of the same user, the poster's own
// included: later, never inside the post, on the main run loop, in the order of posting.

#pragma once

#include <functional>
#include <optional>
#include <string>

namespace mac {

class NSDistributedNotificationCenter {
 public:
  static NSDistributedNotificationCenter& defaultCenter();
  using Observer = std::function<void(const std::optional<std::string>& object)>;
  void addObserver(const std::string& name, Observer);  // until the process ends
  void postNotificationName(const std::string& name, std::optional<std::string> object);
};

}  // namespace mac
