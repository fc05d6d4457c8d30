// The bridge chip of a USB-NVMe drive.

#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

int ZOR_UsbNVMeWithTCG::GetBridgeASICType(unsigned short&) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::ReadBridgeConfig(BridgeConfig_ASMedia&) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::WriteBridgeConfig(BridgeConfig_ASMedia&) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::WriteBridgeFirmware(Bytes&) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::Relink() { return eResult_Failed; }
