// The fingerprint reader of a USB-NVMe portable drive, as far as programs see it: a command begins
// a list of status values, and each look takes the next.
//
// The reader keeps the fingers, whatever else happens to the drive. One counts as taken as soon as
// its enrolment begins, since its owner may be quicker than whoever looks. The TCG tables say which
// ones programs know of.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

enum class FingerCommand { Enrol, Remove, Cancel };

void RunFinger(Drive&, FingerCommand, std::uint64_t slot = 0);
std::uint32_t NextFingerStatus(Drive&);
Value FingersOf(const Drive&);  // the slots that have one

}  // namespace mac::drives
