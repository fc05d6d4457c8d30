// The controller and the link behind one drive, out of the device registry.

#pragma once

#include "Dev/BL/SYSINFO/link_records.h"

// `devicePath` is what the scanner of NVMe drives wrote. Throws when its numbers are none.
void FillNVMeToCtrlInfo(NVMeProperties* link, const char* devicePath);

// Waits while this process lists the USB ports.
void FillUsbToCtrlInfo(USBProperties* link, unsigned int disk);
