// Identity and SMART sectors of an internal SATA drive, from the system's own SMART service.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/ZOR/ZORCommon/ata_drive_data.h"
#include "Dev/ZOR/ZORCommon/transfer.h"
#include "mac/smart.h"

// The service of one drive, found when it is first needed.
class ATASmartService {
 protected:
  explicit ATASmartService(IAtaXfer* transfer) : transfer_(transfer) {}  // takes it over

  // Runs one read of the service. A failure is logged as that of `function`, with the text `failed`
  // if it was the read's own, and thrown as `ZORCommandsLExcept`.
  template <class Read>
  void Ask(const char* function, const wchar_t* failed, Read read);

 private:
  int _GetSMARTPluginInterface();

  const Owned<IAtaXfer> transfer_;
  mac::IOCFPlugInInterface plugIn_;
  mac::IOATASMARTInterface service_;
};

class ATAIdentifyDeviceMac : public IATAIdentifyDevice, private ATASmartService {
 public:
  explicit ATAIdentifyDeviceMac(IAtaXfer* transfer) : ATASmartService(transfer) {}  // takes it over

  void Release() override { delete this; }
  void GetIdentifyData(IdentifyData& data) override;
  bool IsInternalSSDMac() override { return true; }

 private:
  void _DoIdentifyDevice(std::vector<uint8_t>& block);
};

class ATASmartDeviceMac : public IATASmartDevice, private ATASmartService {
 public:
  explicit ATASmartDeviceMac(IAtaXfer* transfer) : ATASmartService(transfer) {}  // takes it over

  void Release() override { delete this; }
  void GetSmartData(ATA_SMART_READ_DATA_SEC& data, ATA_SMART_THRESHOLD_SEC& thresholds) override;

 private:
  void _DoSmartAttrDevice(ATA_SMART_READ_DATA_SEC& sector);
  void _DoSmartThresDevice(ATA_SMART_THRESHOLD_SEC& sector);
};
