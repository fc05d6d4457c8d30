// A SATA drive's self-test. Nothing runs: where it stands follows from its start on the clock.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

void StartSelfTest(Drive&, bool extended);
void AbortSelfTest(Drive&);
void InterruptSelfTest(Drive&);  // by a loss of power; inside a change

std::uint8_t SelfTestStatus(const Drive&);  // byte 363 of the SMART data
Bytes SelfTestLog(const Drive&);            // log 06h, without its checksum

}  // namespace mac::drives
