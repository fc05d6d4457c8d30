// The identity of an ATA drive, by command.

#pragma once

#include "Dev/ZOR/ZORCommon/ata_drive_data.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class ATAIdentifyDevice : public IATAIdentifyDevice {
 public:
  explicit ATAIdentifyDevice(IAtaXfer* transfer) : transfer_(transfer) {}  // takes it over

  void Release() override { delete this; }
  void GetIdentifyData(IdentifyData& data) override;
  bool IsInternalSSDMac() override { return false; }

 private:
  Owned<IAtaXfer> transfer_;
};
