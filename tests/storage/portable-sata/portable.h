// A USB-SATA portable drive as the service uses it: a new object for each request.

#pragma once

#include "Dev/ZOR/SILU17/morvel_drive.h"
#include "tests/support/portable_drive.h"
#include "tests/support/transfers.h"

// Before anything was asked of it.
inline Portable Found(const std::string& drive) {
  const std::string path = PathOf(drive, kUsbDriver);
  IAtaXfer* ata = Ata(path).release();
  IScsiXfer* scsi = Scsi(AtaDevIndexDetail::PT_SAT, path).release();
  return Portable(drive == "morvel" ? new ZOR_UsbAtaWithMorvel(ata, scsi)
                                    : new ZOR_UsbAtaWithSAT(ata, scsi));
}

// With its state known.
inline Portable Opened(const std::string& drive) { return Ready(Found(drive)); }

inline int ModeOf(const std::string& drive) { return Opened(drive)->GetMode(); }

// For tests that run with a drive of each family.
inline const auto kFamilies = testing::Values("usb-sata", "usb-sata-legacy", "morvel");
