// The bridge chip of a USB-NVMe drive.

#include "Dev/ZOR/SILU17/bridge_chip.h"
#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

BridgeChip ZOR_UsbNVMeWithTCG::Bridge() {
  return BridgeChip(*m_pScsiXfer, kTimeout, [this](int result) { return Judge(result); });
}

int ZOR_UsbNVMeWithTCG::GetBridgeASICType(unsigned short& type) {
  return Guarded(__func__, [&] { return Bridge().GetBridgeASICType(type); });
}

int ZOR_UsbNVMeWithTCG::ReadBridgeConfig(BridgeConfig_ASMedia& config) {
  return Guarded(__func__, [&] { return Bridge().ReadBridgeConfig(config); });
}

int ZOR_UsbNVMeWithTCG::WriteBridgeConfig(BridgeConfig_ASMedia& config) {
  return Guarded(__func__, [&] { return Bridge().WriteBridgeConfig(config); });
}

int ZOR_UsbNVMeWithTCG::WriteBridgeFirmware(Bytes& image) {
  constexpr unsigned char kZaphe = 0x4B, kOthers = 0x5A;
  return Guarded(__func__,
                 [&] { return Bridge().WriteBridgeFirmware(image, m_isZaphe ? kZaphe : kOthers); });
}

// The bridge may drop its link before it has said a word: the exchange alone counts.
int ZOR_UsbNVMeWithTCG::Relink() {
  constexpr char kOperation[] = "Relink";
  return Guarded(kOperation, [&] {
    const int result =
        BridgeChip(*m_pScsiXfer, kTimeout, [](int exchange) { return exchange; }).Relink();
    if (result == SILC_OK) return eResult_Done;
    TP_LOG_AS(kOperation, kModule, Failure, L"Failed send non-data command, ret: " << result);
    return eResult_Failed;
  });
}
