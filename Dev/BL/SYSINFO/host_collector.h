// Fills the host record, but for operating system, board and memory (host_summary.h). Takes
// seconds: several programs are asked. What one part of it can't find out costs that part alone.

#pragma once

#include "Dev/BL/SYSINFO/host_record.h"

void FillSysInfo(SysInfo& host);
