// The reduced records that go with requests to the update server.

#pragma once

#include "Dev/BL/SYSINFO/host_record.h"
#include "Dev/CPL/manager.h"

// The controller behind the disk with this number.
void FIllSysInfoUPPLC(unsigned disk, SysInfoForUPPLC* record);

// Operating system, board and memory. Without a platform layer the system has no name.
void FIllSysInfoUPPLC_NoneDevice(const ICPLManager* platform, SysInfoUPPLCNonDevice* record);
