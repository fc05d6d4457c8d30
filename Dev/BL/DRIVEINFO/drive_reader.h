// What one drive, the storage layer and the host say of it, as records. These functions ask, and
// keep nothing. Each drive is read on a thread of its own.

#pragma once

#include <optional>

#include "Dev/BL/DRIVEINFO/disk_records.h"
#include "Dev/BL/SYSINFO/manager.h"
#include "Dev/CPL/disk.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/manager.h"

inline constexpr wchar_t kModule[] = L"DRIVEINFO";

// Whom to ask. A missing one costs what it would tell.
struct Sources {
  ISILManager* storage = nullptr;
  ISIM* systemInfo = nullptr;
  const ICPLManager* platform = nullptr;
};

// A drive that has said who it is.
struct Drive {
  unsigned index;
  const ISILDevIndex& device;
  ISILDevInfo& info;
  const Sources& ask;
};

// Null, and logged for `function`, when the platform layer has none to give.
Owned<ICPLDisk> PlatformDisk(const ICPLManager* platform, const char* function);

inline std::string TextOr(const char* text, const char* otherwise) {
  return text != nullptr ? text : otherwise;
}

// Everything but volumes and partitions, and what others store in it.
DiskInfoCommon _FillDiskInfoComm(const Drive& drive);

DiskInfoSATA _FillDiskInfoSata(const Drive& drive);
DiskInfoNVMe _FillDiskInfoNVMe(const Drive& drive);
DiskInfoUSB _FillDiskInfoUSB(const Drive& drive);

// Cards and flash drives. The first and the third give no record without the platform layer.
std::optional<DiskInfoSDCAndUFD> _FillDiskInfoMM_USB_SDC(const Drive& drive);
DiskInfoSDCAndUFD _FillDiskInfoMM_SDHost(const Drive& drive);
std::optional<DiskInfoSDCAndUFD> _FillDiskInfoMM_USB_SDXCNVMe(const Drive& drive);
DiskInfoSDCAndUFD _FillDiskInfoMM_UFS(const Drive& drive);

UsbLink ReadUsbLink(const Drive& drive);

// Of an object that has been executed.
SmartInfoCommon _FillSmartInfoCommon(ISILDevSMARTInfo& smart, unsigned drive);
