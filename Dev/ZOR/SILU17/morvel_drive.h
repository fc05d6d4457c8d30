// The Morvel model of the USB-SATA portable drives, which takes its secure area by a command of its
// own: in both protocols alike, without proofs and without reading back.

#pragma once

#include "Dev/ZOR/SILU17/usb_sata_drive.h"

// The drive's verdict on the secure area is not looked at: a refused image shows by not being valid
// at the next `CheckStatus`.
class ZOR_UsbAtaWithMorvel : public ZOR_UsbAtaWithSAT {
 public:
  using ZOR_UsbAtaWithSAT::ZOR_UsbAtaWithSAT;  // takes both transfers over

  int ShadowAreaBegin(unsigned long size, bool write) override;
  int ShadowAreaWrite(unsigned long offset, Bytes& chunk) override;
  int ShadowAreaEnd() override;
  int ShadowAreaFinish(Bytes& version, Bytes& trailer) override;
  int ShadowAreaVerify(unsigned long size) override;

 private:
  void SendControl(const PortablePage& page) const;
};
