// The fingerprint reader of a USB-NVMe portable drive, as far as programs see it: a command begins
// a list of status values, and each look takes the next.
//
// The reader keeps the fingers, whatever else happens to the drive; the TCG tables say which ones
// programs know of. An enrolment goes on until its end is told, it is cancelled, or the reader
// loses power: beside a removal, and while the drive relinks. The finger may come at any moment of
// it, so the worst one counts: at once, before anybody looks or cancels, and again after a removal.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

enum class FingerCommand { Enrol, Remove, Cancel };

void RunFinger(Drive&, FingerCommand, std::uint64_t slot = 0);
std::uint32_t NextFingerStatus(Drive&);
Value FingersOf(const Drive&);  // the slots that have one

}  // namespace mac::drives
