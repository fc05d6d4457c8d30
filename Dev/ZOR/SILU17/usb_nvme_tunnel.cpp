// NVMe commands that the bridge of a USB-NVMe drive passes on: firmware and secure erase.

#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

int ZOR_UsbNVMeWithTCG::FirmwareImageDownload(Bytes&, unsigned long) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::FirmwareImageCommit() { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::GetRbuf(unsigned int&) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::SecureErase() { return eResult_Failed; }
