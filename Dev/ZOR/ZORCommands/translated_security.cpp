#include "Dev/ZOR/ZORCommands/translated_security.h"

#include <algorithm>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/nvme_admin.h"
#include "Dev/ZOR/ZORCommon/scsi_sense.h"
#include "Dev/ZOR/ZORCommon/security_block.h"

namespace {

using Protocol = SCSISecurityProtocol;
using Talveron = Protocol::SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON;
using Bytes = std::vector<uint8_t>;

constexpr size_t kPage = 512;
constexpr size_t kLongPage = 4096;
constexpr uint16_t kDebugLog = 0x1012;  // a function of the OEM protocol

// What a command reports when it fails.
struct Step : SecurityStep {
  Step(const SecurityStep& words, bool tellsResults = false)
      : SecurityStep(words), tellsResults(tellsResults) {}

  bool tellsResults;  // the kind tells the transfer's results apart; else it's OTHER
};

struct Command {
  SecurityBlock::Operation operation;
  Protocol::eSP protocol;
  uint16_t function;
};

void Exchange(ISNTXfer& transfer, const Command& command, uint8_t* data, size_t size,
              unsigned timeout, const Step& step) {
  const auto& [operation, protocol, function] = command;
  const Bytes block =
      SecurityBlock{operation, protocol, function, static_cast<uint32_t>(size)}.ToRaw();
  uint8_t sense[32] = {};
  SNTOutput_D2H out{sense, sizeof sense};
  const SNTInput_H2D in{block.data(), static_cast<uint32_t>(block.size())};
  const int result = operation == SecurityBlock::IN
                         ? transfer.DataIn(out, in, data, size, timeout)
                         : transfer.DataOut(out, in, data, size, timeout);
  if (result == SILC_OK) return;

  if (result == SILC_STATUS_NOT_GOOD) {
    const ParsedSense why = SCSICommandBase::_ParseSense(sense, sizeof sense);
    TP_LOG_AS(
        step.operation, L"ZORCommands", Failure,
        L"Status is not ok, sense key: " << why.senseKey << L"response code:" << why.responseCode);
    throw NVMeCmdException(NVMeCmdException::STATUS_NOT_GOOD, 0, nullptr);
  }
  TP_LOG_AS(step.operation, L"ZORCommands", Failure, step.failed << result << step.failedEnd);
  throw NVMeCmdException(step.tellsResults ? NVMeKindOf(result) : NVMeCmdException::OTHER,
                         static_cast<uint32_t>(transfer.lastError), nullptr);
}

Step StepOfSend(Protocol::eSP protocol) {
  constexpr const wchar_t* kFailed = L"DataOut failed, err: ";
  switch (protocol) {
    case Protocol::TALVERON:
      return {{"_SendTalveronCMD_Send", kFailed}, true};
    case Protocol::OEM:
      return SecurityStep("_SendOEMCMD_Send", kFailed);
    case Protocol::VENDOR_STATUS:
      return SecurityStep("SetVUSecurityStatus", kFailed);
    default:
      return SecurityStep("_DoSecurityProtocolOut", kFailed);
  }
}

void ReadReply(ISNTXfer& transfer, Protocol::eSP protocol, uint16_t function, Bytes& data,
               unsigned timeout, const Step& step) {
  Exchange(transfer, {SecurityBlock::IN, protocol, function}, data.data(), data.size(), timeout,
           step);
}

// The two dwords that describe a tunnelled NVMe command.
Bytes Request(uint32_t dword10, uint32_t nsid) { return PageOf({dword10, nsid}, 64); }

constexpr uint32_t kAllNamespaces = 0xFFFFFFFF;

}  // namespace

void SNTSecurityProtocolOut::Send(Protocol::eSP protocol, uint16_t function, const Bytes& data,
                                  unsigned timeout) {
  Exchange(*transfer_, {SecurityBlock::OUT, protocol, function}, const_cast<uint8_t*>(data.data()),
           data.size(), timeout, StepOfSend(protocol));
}

void SNTSecurityProtocolOut::SendAuthPayload(const uint8_t* payload, uint32_t size) {
  if (size != kPage) {
    TP_LOG(L"ZORCommands", Failure, L"Unexpected payload size: " << size);
    throw NVMeCmdException(NVMeCmdException::TRANSFER_FAILED, 0, nullptr);
  }
  Send(Protocol::TALVERON, Talveron::AUTHENTICATION, Bytes(payload, payload + size));
}

void SNTSecurityProtocolOut::IdentifyCtrlRequest() {
  Send(Protocol::TALVERON, Talveron::IDENTIFY, Request(1, 0));
}

void SNTSecurityProtocolOut::IdentifyNsRequest(uint32_t nsid) {
  Send(Protocol::TALVERON, Talveron::IDENTIFY, Request(0, nsid));
}

void SNTSecurityProtocolOut::GetLogPageRequest(NVMeGetLogPage::eLID page) {
  const uint32_t bytes = page == NVMeGetLogPage::SMART_HEALTH ? 512
                         : page == NVMeGetLogPage::SELF_TEST  ? sizeof(NVMeSelfTestInfo)
                                                              : 4096;
  Send(Protocol::TALVERON, Talveron::LOG_PAGE,
       Request((bytes / 4 - 1) << 16 | page, kAllNamespaces));
}

void SNTSecurityProtocolOut::FormatNVM(uint32_t nsid) {
  constexpr uint32_t kSettings = 0x300;
  constexpr unsigned kFormatTimeout = 300;
  Send(Protocol::TALVERON, Talveron::FORMAT, Request(kSettings, nsid), kFormatTimeout);
}

void SNTSecurityProtocolOut::OROMDownload(const Bytes& image) {
  Send(Protocol::TALVERON, Talveron::OROM_DOWNLOAD, image);
}

void SNTSecurityProtocolOut::DeviceSelfTest(NVMeDeviceSelfTest::eSTC test) {
  Send(Protocol::TALVERON, Talveron::SELF_TEST, Request(test & 0x0F, kAllNamespaces));
}

void SNTSecurityProtocolOut::SetDebugQLS30LogInfoNVMeVU(uint32_t first, uint32_t second) {
  SetDebugQLS30LogDataNVMeVU(first, second, 0);
}

void SNTSecurityProtocolOut::SetDebugQLS30LogDataNVMeVU(uint32_t first, uint32_t second,
                                                        uint32_t third) {
  Send(Protocol::OEM, kDebugLog, PageOf({0, first, second, third}, 16));
}

void SNTSecurityProtocolOut::Class0PSIDRevert(const Bytes& data) {
  constexpr unsigned kRevertTimeout = 60;
  Send(Protocol::CLASS0_REVERT, 0, data, kRevertTimeout);
}

void SNTSecurityProtocolIn::_SendTalveronCMD_Recv(Talveron::eSPSP_IN function, Bytes& data,
                                                  unsigned timeout) {
  ReadReply(transfer_, Protocol::TALVERON, function, data, timeout, {__func__, true});
}

void SNTSecurityProtocolIn::_SendOEMCMD_Recv(uint16_t function, Bytes& data, unsigned timeout) {
  ReadReply(transfer_, Protocol::OEM, function, data, timeout, SecurityStep(__func__));
}

void SNTSecurityProtocolIn::_DoSecurityProtocolIn(Protocol::eSP protocol, uint16_t function,
                                                  Bytes& data, unsigned timeout) {
  ReadReply(transfer_, protocol, function, data, timeout, SecurityStep(__func__));
}

void SNTSecurityProtocolIn::Receive(const SecurityStep& step, Protocol::eSP protocol,
                                    uint16_t function, Bytes& reply) {
  if (protocol == Protocol::TALVERON) {
    return _SendTalveronCMD_Recv(static_cast<Talveron::eSPSP_IN>(function), reply, kCommandTimeout);
  }
  ReadReply(transfer_, protocol, function, reply, kCommandTimeout, step);
}

void SNTSecurityProtocolIn::GetAuthResponse(uint8_t* out, uint32_t size) {
  if (size != kPage) {
    TP_LOG(L"ZORCommands", Failure, L"Invalid parameter, size: " << size);
    throw NVMeCmdException(NVMeCmdException::TRANSFER_FAILED, 0, nullptr);
  }
  Bytes reply(kPage);
  ReadReply(transfer_, Protocol::TALVERON, Talveron::AUTHENTICATION, reply, kCommandTimeout,
            SecurityStep(__func__));
  std::copy(reply.begin(), reply.end(), out);
}

CMDStatusData SNTSecurityProtocolIn::GetCMDStatus() {
  CMDStatusData status;
  status.Parse(Read(__func__, Protocol::TALVERON, Talveron::COMMAND_STATUS, 16));
  return status;
}

NVMeIdentifyCtrlData SNTSecurityProtocolIn::GetIdentifyCtrlResponse() {
  NVMeIdentifyCtrlData controller;
  controller.ParseIdCtrlData(Read(__func__, Protocol::TALVERON, Talveron::IDENTIFY, kLongPage));
  return controller;
}

NVMeIdentifyNsData SNTSecurityProtocolIn::GetIdentifyNsResponse() {
  NVMeIdentifyNsData nameSpace;
  nameSpace.ParseIdNsData(Read(__func__, Protocol::TALVERON, Talveron::IDENTIFY, kLongPage));
  return nameSpace;
}

NVMeSmartHealthInfo::List SNTSecurityProtocolIn::GetLogPageResponse_SmartAndHealthInfo(
    bool extended) {
  return NVMeSmartHealthInfo::ParseAndCreateSmart(
      Read(__func__, Protocol::TALVERON, Talveron::LOG_PAGE, kLongPage), extended);
}

SNTSecurityProtocolIn::Bytes SNTSecurityProtocolIn::GetLogPageResponse_DevSelfTestInfo() {
  return Read(__func__, Protocol::TALVERON, Talveron::LOG_PAGE, kLongPage);
}

void SNTSecurityProtocolIn::GetDebugQLS30LogInfoNVMeVU(uint32_t& first, uint32_t& second,
                                                       uint32_t firstOffset, uint32_t secondOffset,
                                                       uint32_t length) {
  if (uint64_t{std::max(firstOffset, secondOffset)} + 4 > length) {
    throw NVMeCmdException(NVMeCmdException::UNEXPECTED_DATA, 0, nullptr);
  }
  Bytes reply(length);
  _SendOEMCMD_Recv(kDebugLog, reply, kCommandTimeout);
  second = ByteView(reply).Little32(secondOffset);
  first = ByteView(reply).Little32(firstOffset);
}

void SNTSecurityProtocolIn::GetDebugQLS30LogDataNVMeVU(Bytes& data, uint32_t length) {
  data.assign(length, 0);
  _SendOEMCMD_Recv(kDebugLog, data, kCommandTimeout);
}

Protocol::SECURITY_PROTOCOL_SPECIFIC_EFh_ATADEV_SERVER_PASSWORD
SNTSecurityProtocolIn::GetAtaDevServerPswdData() {
  return ReadPasswordState(__func__);
}

SNTSecurityProtocolIn::Bytes SNTSecurityProtocolIn::PSIDRevertReceive(uint8_t protocol,
                                                                      uint16_t function) {
  Bytes reply(kPage);
  _DoSecurityProtocolIn(RevertProtocol(__func__, protocol), function, reply, kCommandTimeout);
  return reply;
}
