// What all operations of a USB-SATA drive run on, and those that it doesn't have.

#include "Dev/ZOR/SILU17/usb_sata_drive.h"

#include "Dev/ZOR/SILU17/module.h"
#include "Dev/ZOR/ZORCommands/ata_logs.h"

ZOR_UsbAtaWithSAT::ZOR_UsbAtaWithSAT(IAtaXfer* ataXfer, IScsiXfer* scsiXfer)
    : ataXfer_(ataXfer), scsiXfer_(scsiXfer), status_(PortablePage::kSize) {}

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

// These drives come initialised.
int ZOR_UsbAtaWithSAT::Init(bool) { return eResult_Done; }
int ZOR_UsbAtaWithSAT::InitTCGDevice() { return eResult_Done; }

namespace {

template <class Answer>
Answer Unsupported(const char* operation, Answer answer) {
  TP_LOG_AS(operation, kModule, Failure, L"Doesn't support this feature");
  return answer;
}

int Unsupported(const char* operation) {
  return Unsupported<int>(operation, ISIL_PortableSSD::eResult_Failed);
}

}  // namespace

int ZOR_UsbAtaWithSAT::BeginToEnrollFingerprint(unsigned int) { return Unsupported(__func__); }
int ZOR_UsbAtaWithSAT::GetFingerprintStatus(unsigned int, bool&) { return Unsupported(__func__); }
int ZOR_UsbAtaWithSAT::GetFingerprintEnrollStatus(eFP_Status&) { return Unsupported(__func__); }
int ZOR_UsbAtaWithSAT::CancelToEnrollFingerprint() { return Unsupported(__func__); }
int ZOR_UsbAtaWithSAT::RemoveFingerprint(unsigned int) { return Unsupported(__func__); }
int ZOR_UsbAtaWithSAT::SetFingerprintInfo(unsigned int, const std::string&) {
  return Unsupported(__func__);
}
unsigned char ZOR_UsbAtaWithSAT::GetFingerprintCount() const {
  return Unsupported<unsigned char>(__func__, 0);
}
const char* ZOR_UsbAtaWithSAT::GetFingerprintName(unsigned int) const {
  return Unsupported<const char*>(__func__, nullptr);
}
int ZOR_UsbAtaWithSAT::Lock(const std::string&) { return Unsupported(__func__); }
int ZOR_UsbAtaWithSAT::Revert(std::string) { return Unsupported(__func__); }
int ZOR_UsbAtaWithSAT::CheckPSID(const std::string&) { return Unsupported(__func__); }
int ZOR_UsbAtaWithSAT::SecureErase() { return Unsupported(__func__); }
