// What a drive of the test's Mac shows of its content. Needs a TestMachine.

#pragma once

#include <string>
#include <vector>

#include "mac/control/control.h"

inline std::vector<std::string> VolumesOf(const std::string& drive) {
  std::vector<std::string> volumes;
  for (const mac::Value& disk : mac::control::Run({"show", "disks"}).items()) {
    if (disk["drive"].asString() == drive && disk["volume"].exists()) {
      volumes.push_back(disk["volume"].asString());
    }
  }
  return volumes;
}
