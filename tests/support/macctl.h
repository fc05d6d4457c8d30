// How tests speak to their modelled Mac: with the words of its control command, as one would type
// them. Only a word that holds a blank needs `mac::control::Run` and its list.
//
//   Macctl("fault drive.gone usb-nvme skip=2");
#pragma once

#include <iterator>
#include <sstream>
#include <string>

#include "mac/control/control.h"

inline mac::Value Macctl(const std::string& line) {
  std::istringstream words(line);
  return mac::control::Run({std::istream_iterator<std::string>(words), {}});
}
