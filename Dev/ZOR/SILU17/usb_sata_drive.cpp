// What all operations of a USB-SATA drive run on.

#include "Dev/ZOR/SILU17/usb_sata_drive.h"

#include "Dev/ZOR/SILU17/module.h"
#include "Dev/ZOR/ZORCommands/ata_logs.h"

ZOR_UsbAtaWithSAT::ZOR_UsbAtaWithSAT(IAtaXfer* ataXfer, IScsiXfer* scsiXfer)
    : PlainPortable(kModule, L"Buffer overflow while copying"),
      ataXfer_(ataXfer),
      scsiXfer_(scsiXfer),
      status_(PortablePage::kSize) {}

ZOR_UsbAtaWithSAT::Bytes ZOR_UsbAtaWithSAT::ReadLog(uint8_t log) const {
  Bytes page(PortablePage::kSize);
  // A refused read brings nothing but zeros, and a locked drive would pass for an open one.
  for (int reads = 0; reads < 2 && !ByteView(page).HoldsData(); ++reads) {
    ATASmartReadLogSector(NewTransfer()).DoSmartReadLogSector(page, log);
  }
  return page;
}

void ZOR_UsbAtaWithSAT::WriteLog(uint8_t log, const PortablePage& page) const {
  ATASmartWriteLogSector(NewTransfer()).DoSmartWriteLogSector(page.bytes, log);
}
