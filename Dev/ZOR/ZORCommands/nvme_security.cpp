#include "Dev/ZOR/ZORCommands/nvme_security.h"

#include "Dev/ZOR/ZORCommands/nvme_admin.h"
#include "Dev/ZOR/ZORCommon/nvme_commands.h"

namespace {

using Protocol = SCSISecurityProtocol;
using Talveron = Protocol::SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON;

constexpr NVMeReport Report(const char* step, const wchar_t* failed, const wchar_t* failedEnd) {
  return {step, NVMeCmdException::OTHER, false, failed, failedEnd};
}
constexpr NVMeReport kSend =
    Report("_DoSecuritySend", L"Security Send dataOut failed, err [", L"]");
constexpr NVMeReport kReceive =
    Report("_DoSecurityReceive", L"Security Send dataIn failed, err [", L"]");
constexpr NVMeReport kVendorRead =
    Report("_SendTalveronCMD_Recv", L"SendAdminCmd failed, err: ", L"");

void Exchange(INVMeXfer& transfer, Protocol::eSP protocol, uint16_t function, const NVMeData& data,
              const NVMeReport& report, unsigned timeout) {
  const auto make =
      data.direction == NVMeData::TO_DRIVE ? nvme::SecuritySend : nvme::SecurityReceive;
  const NVMeAdminCommandSet command = make(protocol, function, static_cast<uint32_t>(data.length));
  CheckNVMeCompletion(SendNVMeAdmin(transfer, command, data, report, timeout), report);
}

}  // namespace

void NVMeSecurityReceive::Receive(const SecurityStep&, Protocol::eSP protocol, uint16_t function,
                                  Bytes& reply) {
  const bool isVendorRead =
      protocol == Protocol::TALVERON &&
      (function == Talveron::SUPPORTED_COMMANDS || function == Talveron::EXTENDED_SMART);
  Exchange(*transfer_, protocol, function, {NVMeData::FROM_DRIVE, reply.data(), reply.size()},
           isVendorRead ? kVendorRead : kReceive, kCommandTimeout);
}

NVMeSecurityReceive::Bytes NVMeSecurityReceive::GetAuthCommandResp(uint16_t function) {
  return Read(__func__, Protocol::TALVERON, function, 512);
}

std::string NVMeSecurityReceive::GetVendorSpecificReadBuffer() {
  return GetSupportedCMDs().versionText;
}

Protocol::SECURITY_PROTOCOL_SPECIFIC_EFh_ATADEV_SERVER_PASSWORD
NVMeSecurityReceive::GetSecurityData() {
  return ReadPasswordState(__func__);
}

NVMeSecurityReceive::Bytes NVMeSecurityReceive::TCGPSIDRevertReceive(uint8_t protocol,
                                                                     uint16_t function) {
  return Read(__func__, RevertProtocol(__func__, protocol), function, 512);
}

void NVMeSecuritySend::Send(Protocol::eSP protocol, uint16_t function, const Bytes& data,
                            unsigned timeout) {
  Exchange(*transfer_, protocol, function,
           {NVMeData::TO_DRIVE, const_cast<uint8_t*>(data.data()), data.size()}, kSend, timeout);
}

void NVMeSecuritySend::SendAuthCommand(const Bytes& payload, uint16_t function) {
  Send(Protocol::TALVERON, function, payload);
}

void NVMeSecuritySend::Class0PSIDRevertSend(const Bytes& data) {
  Send(Protocol::CLASS0_REVERT, 0, data);
}
