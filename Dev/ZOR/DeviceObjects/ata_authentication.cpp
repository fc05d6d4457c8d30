#include "Dev/ZOR/DeviceObjects/ata_authentication.h"

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/ata_logs.h"

int AskForProof(const wchar_t* module, IAtaXfer& transfer, std::vector<unsigned char>& payload) {
  constexpr size_t kSector = 512;
  constexpr uint8_t kProofLog = 0xA1;  // takes the challenge, gives the answer
  if (payload.size() % kSector != 0) {
    TP_LOG_AS("Execute", module, Failure, L"Unexpected payload size: " << payload.size());
    return DEV_FAILED;
  }
  ATASmartWriteLogSector(transfer.Clone()).DoSmartWriteLogSector(payload, kProofLog);
  payload.assign(kSector, 0);
  ATASmartReadLogSector(transfer.Clone()).DoSmartReadLogSector(payload, kProofLog);
  return DEV_OK;
}
