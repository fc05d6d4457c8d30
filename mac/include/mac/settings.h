// Settings of this program for this user. A written value is seen by other processes at once and
// survives restarts. Missing is not empty.

#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace mac {

class NSUserDefaults {
 public:
  static NSUserDefaults& standardUserDefaults();
  bool hasObject(const std::string& key) const;
  // A number as its decimal text.
  std::optional<std::string> stringForKey(const std::string& key) const;
  int64_t integerForKey(const std::string& key) const;  // a text's leading integer, else 0
  bool setString(const std::string& key, const std::string& value);
  bool setInteger(const std::string& key, int64_t value);  // false: could not be stored
};

}  // namespace mac
