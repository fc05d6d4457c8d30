// The bridge chip of a USB-SATA drive.

#include "Dev/ZOR/SILU17/bridge_chip.h"
#include "Dev/ZOR/SILU17/usb_sata_drive.h"

// A refused command shows in the transfer's result itself.
BridgeChip ZOR_UsbAtaWithSAT::Bridge() const {
  return BridgeChip(*scsiXfer_, kCommandTimeout, [](int result) { return result; });
}

int ZOR_UsbAtaWithSAT::GetBridgeASICType(unsigned short& type) {
  return Guarded(__func__, [&] { return Bridge().GetBridgeASICType(type); });
}

int ZOR_UsbAtaWithSAT::ReadBridgeConfig(BridgeConfig_ASMedia& config) {
  return Guarded(__func__, [&] { return Bridge().ReadBridgeConfig(config); });
}

int ZOR_UsbAtaWithSAT::WriteBridgeConfig(BridgeConfig_ASMedia& config) {
  return Guarded(__func__, [&] { return Bridge().WriteBridgeConfig(config); });
}

int ZOR_UsbAtaWithSAT::WriteBridgeFirmware(Bytes& image) {
  constexpr unsigned char kFamilyCodes[] = {0x3C, 0x1E};  // by protocol
  return Guarded(__func__,
                 [&] { return Bridge().WriteBridgeFirmware(image, kFamilyCodes[protocol_]); });
}

// The bridge drops the link while it answers, so what it makes of the command doesn't count.
int ZOR_UsbAtaWithSAT::Relink() {
  return Guarded(__func__, [&] {
    const int result = Bridge().Relink();
    if (result == SILC_OK || result == SILC_STATUS_NOT_GOOD) return;
    throw Refusal{L"Failed to send command, ret: " + std::to_wstring(result)};
  });
}
