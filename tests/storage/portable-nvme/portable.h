// A USB-NVMe portable drive as the service uses it: a new object for each request.

#pragma once

#include "Dev/ZOR/SILU17/usb_nvme_drive.h"
#include "tests/support/portable_drive.h"
#include "tests/support/transfers.h"

inline bool HasReader(const std::string& drive) { return drive == "usb-nvme-finger"; }

// Before anything was asked of it.
inline Portable Found(const std::string& drive) {
  auto transfer = Scsi(AtaDevIndexDetail::PT_SNT, PathOf(drive, kUsbDriver));
  return Portable(new ZOR_UsbNVMeWithTCG(transfer.release(), drive == "zaphe"));
}

// With its state known.
inline Portable Opened(const std::string& drive) { return Ready(Found(drive), HasReader(drive)); }

inline int ModeOf(const std::string& drive) { return Opened(drive)->GetMode(); }

// Away and back without loss of power: what it shows then fits its state.
inline void Relinked(const std::string& drive) { Macctl("relink " + drive + " 0"); }
