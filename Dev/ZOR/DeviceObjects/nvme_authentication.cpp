#include "Dev/ZOR/DeviceObjects/nvme_authentication.h"

#include <algorithm>

#include "Dev/ZOR/ZORCommands/nvme_security.h"
#include "Dev/ZOR/ZORCommands/translated_security.h"

namespace {

constexpr uint32_t kPayload = 512;

}  // namespace

void AskForProof(const wchar_t*, ISNTXfer& transfer, std::vector<unsigned char>& payload) {
  const auto size = static_cast<uint32_t>(std::min<size_t>(payload.size(), kPayload));
  SNTSecurityProtocolOut(transfer.Clone()).SendAuthPayload(payload.data(), size);
  payload.assign(kPayload, 0);
  SNTSecurityProtocolIn(transfer).GetAuthResponse(payload.data(), kPayload);
}

void AskForProof(const wchar_t*, INVMeXfer& transfer, std::vector<unsigned char>& payload) {
  constexpr uint16_t kFunction =
      SCSISecurityProtocol::SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON::AUTHENTICATION;
  NVMeSecuritySend(transfer.Clone()).SendAuthCommand(payload, kFunction);
  payload.assign(kPayload, 0);
  payload = NVMeSecurityReceive(transfer.Clone()).GetAuthCommandResp(kFunction);
}
