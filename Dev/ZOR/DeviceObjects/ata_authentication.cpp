#include "Dev/ZOR/DeviceObjects/ata_authentication.h"

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/ZORCommands/ata_logs.h"

int ZORDevSSDAuthAta::Execute() {
  return Frame(module_).Run([this] { return _ExecuteImp(); });
}

int ZORDevSSDAuthAta::_ExecuteImp() {
  constexpr size_t kSector = 512;
  constexpr uint8_t kProofLog = 0xA1;  // takes the challenge, gives the answer
  if (payload_.size() % kSector != 0) {
    TP_LOG_AS("Execute", module_, Failure, L"Unexpected payload size: " << payload_.size());
    return DEV_FAILED;
  }
  ATASmartWriteLogSector(transfer_->Clone()).DoSmartWriteLogSector(payload_, kProofLog);
  payload_.assign(kSector, 0);
  ATASmartReadLogSector(transfer_->Clone()).DoSmartReadLogSector(payload_, kProofLog);
  return DEV_OK;
}
