// The core's own part of the state, as its files share it: keys, faults, and when work is next due.
#pragma once

#include <limits>

#include "mac/machine/copy.h"

namespace mac::machine {

struct FaultRow {
  std::int64_t id;
  std::string point;
  std::vector<std::string> words;
  Options parameters;
  std::int64_t skip;
  bool always;
};

struct Core {
  std::map<std::string, Value> settings;
  std::vector<FaultRow> faults;
  std::int64_t due = std::numeric_limits<std::int64_t>::max();  // by Uptime()
};
Copy<Core>& TheCore();
const Value& Default(const std::string& key);  // defaults.json; Missing: there is none

}  // namespace mac::machine
