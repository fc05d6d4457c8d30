#include "Dev/ZOR/DeviceObjects/ata_orders.h"

#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/DeviceObjects/vendor_key.h"

void CarryOut(ATAStandByImmediateDevice& command) { command.StandByImm(); }

void CarryOut(ATASmartDisableOffLine& command) { command.SmartDisableOffLine(); }

void CarryOut(ATAVuEnableDevice& command) {
  auto steps = VendorKey("AtaVendorEnable", ATAVuEnableDevice::kSteps);
  const WipeAtEnd wipeSteps(steps);
  auto sector = VendorKey("AtaVendorSector", ATAVuEnableDevice::kSectorKey);
  const WipeAtEnd wipeSector(sector);
  command.EnableVU(steps, sector);
}

void CarryOut(ATAVuDisableDevice& command) {
  auto key = VendorKey("AtaVendorDisable", 1);
  const WipeAtEnd wipe(key);
  command.DisableVU(key.at(0));
}
