// Locking a USB-NVMe drive, and returning it to the factory state with its PSID.

#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

int ZOR_UsbNVMeWithTCG::Lock(const std::string&) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::Revert(std::string) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::CheckPSID(const std::string&) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::RevertTPer() { return eResult_Failed; }

// This family has neither.
int ZOR_UsbNVMeWithTCG::GetRandomKey(unsigned long long&) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::FactoryReset(unsigned long long) { return eResult_Failed; }
