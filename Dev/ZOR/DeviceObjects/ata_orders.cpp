#include "Dev/ZOR/DeviceObjects/ata_orders.h"

#include <vector>

#include "Dev/Foun/installation.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/wipe.h"

namespace {

std::vector<unsigned char> VendorKey(const char* name, size_t length) {
  if (auto key = InstallationKey(name, length)) return std::move(*key);
  TP_LOG(L"ZORCommands", Failure, L"No setting " << name);
  throw ZORCommandsLExcept(SILC_NOT_SENT, 0, nullptr);
}

}  // namespace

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
