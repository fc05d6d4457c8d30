// The USB buses of this computer, as the system's profiler lists them.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/BL/SYSINFO/host_record.h"

// Lists the buses, and notes the fastest for `SystemMaxUSBSpeed`. Takes seconds.
void _GetUsbInfo(std::vector<USB_CONTROLLER>* buses);

// The speed code of the fastest bus that was ever seen by this process; waits while one of its
// threads lists them. 0 before that.
uint32_t SystemMaxUSBSpeed();
