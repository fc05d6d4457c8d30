// What is due later for a drive belongs to its present stay: when the drive has left meanwhile,
// even if it is back, it is not done.
#pragma once

#include <functional>
#include <string>

#include "mac/machine/machine.h"

namespace mac::disks {

// As machine::Later and machine::Work, for one drive.
void LaterFor(const std::string& drive, machine::Milliseconds after, const std::string& work,
              Value data = Value::dictionary());
struct WorkFor {
  WorkFor(const std::string& name,
          std::function<void(const std::string& drive, const Value& data)> carryOut);
};

}  // namespace mac::disks
