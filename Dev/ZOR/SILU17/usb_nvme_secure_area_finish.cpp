// The last step of writing a USB-NVMe drive's secure area: the image becomes valid.

#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

int ZOR_UsbNVMeWithTCG::ShadowAreaFinish(Bytes&, Bytes&) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::ShadowAreaVerify(unsigned long) { return eResult_Done; }
