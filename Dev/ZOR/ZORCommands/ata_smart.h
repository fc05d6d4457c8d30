// The SMART sectors of an ATA drive, by command.

#pragma once

#include "Dev/ZOR/ZORCommon/ata_drive_data.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class ATASmartDevice : public IATASmartDevice {
 public:
  explicit ATASmartDevice(IAtaXfer* transfer) : transfer_(transfer) {}  // takes it over

  void Release() override { delete this; }
  void GetSmartData(ATA_SMART_READ_DATA_SEC& data, ATA_SMART_THRESHOLD_SEC& thresholds) override;

 private:
  Owned<IAtaXfer> transfer_;
};
