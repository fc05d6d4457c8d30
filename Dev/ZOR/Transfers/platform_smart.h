// Identity and SMART sectors of an internal SATA drive, from the system's own SMART service.

#pragma once

#include "Dev/ZOR/ZORCommon/ata_drive_data.h"
#include "Dev/ZOR/ZORCommon/errors.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class ATAIdentifyDeviceMac : public IATAIdentifyDevice {
 public:
  explicit ATAIdentifyDeviceMac(IAtaXfer* transfer) : transfer_(transfer) {}  // takes it over

  void Release() override { delete this; }
  void GetIdentifyData(IdentifyData&) override {}
  bool IsInternalSSDMac() override { return true; }

 private:
  Owned<IAtaXfer> transfer_;
};

class ATASmartDeviceMac : public IATASmartDevice {
 public:
  explicit ATASmartDeviceMac(IAtaXfer* transfer) : transfer_(transfer) {}  // takes it over

  void Release() override { delete this; }
  void GetSmartData(ATA_SMART_READ_DATA_SEC&, ATA_SMART_THRESHOLD_SEC&) override {
    throw ZORCommandsLExcept(SILC_NOT_SENT, 0, nullptr);
  }

 private:
  Owned<IAtaXfer> transfer_;
};
