// When the machine was started and shut down.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace mac::process {

struct Boot {
  std::string name;  // "reboot" or "shutdown"
  int64_t time;      // seconds since 1970
};

std::vector<Boot> Boots();  // the oldest first; at least one

}  // namespace mac::process
