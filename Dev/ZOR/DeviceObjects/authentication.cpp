/*
 * Carries a challenge to a drive and brings its answer back, over ATA, SCSI or NVMe commands. Each
 * `AskForProof` takes the drive's turn, sends the payload, overwrites it with zeros and then
 * fetches the answer into it. Failures are thrown, except for a wrong size on the ATA path, which
 * is returned.
 */
#include "Dev/ZOR/DeviceObjects/authentication.h"

#include <algorithm>

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/ata_logs.h"
#include "Dev/ZOR/ZORCommands/nvme_security.h"
#include "Dev/ZOR/ZORCommands/translated_security.h"

namespace {

constexpr uint32_t kProof = 512;  // bytes

// From the challenge to its answer, which the drive gives to whoever asks first.
template <class Transfer>
Owned<IDriveTurn> TurnAt(Transfer& transfer) {
  Owned<IDriveTurn> turn(transfer.TakeTurn());
  // Thrown before anything is sent, so the payload still holds the challenge. `Frame::Run` logs it
  // and makes it a failed result.
  if (!turn) throw ZORCommandsLExcept(SILC_BUSY, 0, nullptr);
  return turn;
}

}  // namespace

int AskForProof(const wchar_t* module, IAtaXfer& transfer, std::vector<unsigned char>& payload) {
  constexpr uint8_t kProofLog = 0xA1;  // takes the challenge, gives the answer
  if (payload.size() % kProof != 0) {
    TP_LOG_AS("Execute", module, Failure, L"Unexpected payload size: " << payload.size());
    return DEV_FAILED;
  }
  // Held in a named variable until the function returns. As a temporary it would end at once, and
  // another caller could come between challenge and answer.
  const auto turn = TurnAt(transfer);
  ATASmartWriteLogSector(transfer.Clone()).DoSmartWriteLogSector(payload, kProofLog);
  payload.assign(kProof, 0);
  ATASmartReadLogSector(transfer.Clone()).DoSmartReadLogSector(payload, kProofLog);
  return DEV_OK;
}

void AskForProof(const wchar_t*, ISNTXfer& transfer, std::vector<unsigned char>& payload) {
  // A longer challenge is cut: of 1024 bytes 512 are sent.
  const auto size = static_cast<uint32_t>(std::min<size_t>(payload.size(), kProof));
  const auto turn = TurnAt(transfer);
  SNTSecurityProtocolOut(transfer.Clone()).SendAuthPayload(payload.data(), size);
  payload.assign(kProof, 0);
  SNTSecurityProtocolIn(transfer).GetAuthResponse(payload.data(), kProof);
}

void AskForProof(const wchar_t*, INVMeXfer& transfer, std::vector<unsigned char>& payload) {
  constexpr uint16_t kFunction =
      SCSISecurityProtocol::SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON::AUTHENTICATION;
  const auto turn = TurnAt(transfer);
  NVMeSecuritySend(transfer.Clone()).SendAuthCommand(payload, kFunction);
  // Not redundant, though the next line replaces the payload: if that throws, the caller finds
  // zeros and not its own challenge.
  payload.assign(kProof, 0);
  payload = NVMeSecurityReceive(transfer.Clone()).GetAuthCommandResp(kFunction);
}
