// The fingerprint reader of a USB-NVMe portable drive, as far as programs see it: a command begins
// a list of status values, and each look takes the next. Which fingers are enrolled stands in the
// TCG tables.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

enum class FingerCommand { Enrol, Remove, Cancel };

void RunFinger(Drive&, FingerCommand);
std::uint32_t NextFingerStatus(Drive&);

}  // namespace mac::drives
