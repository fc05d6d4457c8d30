// What all operations of a USB-SATA drive run on.

#include "Dev/ZOR/SILU17/usb_sata_drive.h"

#include "Dev/ZOR/SILU17/module.h"
#include "Dev/ZOR/ZORCommands/ata_logs.h"

ZOR_UsbAtaWithSAT::ZOR_UsbAtaWithSAT(IAtaXfer* ataXfer, IScsiXfer* scsiXfer)
    : PlainPortable(kModule),
      ataXfer_(ataXfer),
      scsiXfer_(scsiXfer),
      status_(PortablePage::kSize) {}

int ZOR_UsbAtaWithSAT::Run(const char* operation, const std::function<int()>& body,
                           Abort abort) try {
  return body();
} catch (const Refusal& refusal) {
  TP_LOG_AS(operation, kModule, Failure, refusal.text);
  return refusal.result;
} catch (const FieldOverflow&) {
  TP_LOG_AS(operation, kModule, Failure, L"Buffer overflow while copying");
  return eResult_Failed;
} catch (const ZORCommandsLExcept& e) {
  if (e.kind == SILC_ABORTED && abort == Abort::kRefusal) return eResult_Failed;
  TP_LOG_AS(operation, kModule, Failure, L"Command exception, err: " << int{e.kind});
  return eResult_CommandException;
} catch (const std::exception& e) {
  TP_LOG_AS(operation, kModule, Failure, L"Unexpected std exception, what: " << e.what());
  return eResult_StdException;
}

ZOR_UsbAtaWithSAT::Bytes ZOR_UsbAtaWithSAT::ReadLog(uint8_t log) const {
  Bytes page(PortablePage::kSize);
  ATASmartReadLogSector(NewTransfer()).DoSmartReadLogSector(page, log);
  return page;
}

void ZOR_UsbAtaWithSAT::WriteLog(uint8_t log, const PortablePage& page) const {
  ATASmartWriteLogSector(NewTransfer()).DoSmartWriteLogSector(page.bytes, log);
}
