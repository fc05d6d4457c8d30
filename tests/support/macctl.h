// The control command as one would type it.
#pragma once

#include <iterator>
#include <sstream>
#include <string>

#include "mac/control/control.h"

inline mac::Value Macctl(const std::string& line) {
  std::istringstream words(line);
  return mac::control::Run({std::istream_iterator<std::string>(words), {}});
}
