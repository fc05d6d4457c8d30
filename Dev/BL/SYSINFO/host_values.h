// What the operating system itself answers about the computer. Each of these fills a part of the
// host record of its own, so they may run at the same time; what can't be read stays as it was.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/BL/SYSINFO/host_record.h"

void GetProcessorInfo(PROCESSOR_INFO* processor);
void GetDispAndDesktopInfo(std::vector<DISP_INFO>* displays, DESKTOP* desktop);
void GetSoundInfo(SOUND_DEVICE_INFO* sound);
void GetNetInfo(std::vector<NETWORK_INFO>* networks);  // asks programs: takes a while
void GetCacheInfo(std::vector<CACHE>* caches);
void GetVenInfo(DMI_INFO* identity,
                COMPUTER* computer);  // all but vendor and version of the firmware

// 1 for a portable computer that runs on its battery.
void _GetMachineType(int32_t* type);
