#include "Dev/ZOR/ZORCommands/security_functions.h"

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/errors.h"

namespace {

constexpr size_t kPage = 512;
constexpr size_t kLongPage = 4096;
constexpr size_t kShortList = 16;

}  // namespace

SCSISecurityProtocol::eSP RevertProtocol(const char* operation, uint8_t protocol) {
  if (protocol != SCSISecurityProtocol::TCG_1 && protocol != SCSISecurityProtocol::TCG_2) {
    TP_LOG_AS(operation, L"ZORCommands", Failure,
              L"Not support security protocol [" << unsigned{protocol} << L"]");
    throw NVMeCmdException(NVMeCmdException::OTHER, 0, nullptr);
  }
  return static_cast<SCSISecurityProtocol::eSP>(protocol);
}

SecurityReader::Bytes SecurityReader::Read(const SecurityStep& step, Protocol::eSP protocol,
                                           uint16_t function, size_t size) {
  Bytes reply(size);
  Receive(step, protocol, function, reply);
  return reply;
}

SecurityReader::Talveron::SupportedCMDsData SecurityReader::GetSupportedCMDs() {
  Talveron::SupportedCMDsData commands;
  commands.Parse(Read(__func__, Protocol::TALVERON, Talveron::SUPPORTED_COMMANDS, kLongPage));
  return commands;
}

NVMeSmartHealthInfo::List SecurityReader::GetExtendedSMARTInfo() {
  return NVMeSmartHealthInfo::ParseAndCreateExtSmart(
      Read(__func__, Protocol::TALVERON, Talveron::EXTENDED_SMART, kPage));
}

void SecurityReader::GetLedStatus(SNTLedStatus& status) {
  status.Parse(Read(__func__, Protocol::TALVERON, Talveron::LED_STATUS, kPage));
}

uint8_t SecurityReader::GetMaxPower() {
  return Read(__func__, Protocol::TALVERON, Talveron::MAX_POWER, 4)[0];
}

NVMeTelemetryData SecurityReader::GetTelemetry() {
  NVMeTelemetryData telemetry;
  telemetry.SetData(Read(__func__, Protocol::TALVERON, Talveron::TELEMETRY, kPage));
  return telemetry;
}

template <class Telemetry>
Telemetry SecurityReader::ReadTelemetrySet(const char* operation, Talveron::Function function,
                                           size_t size) {
  Telemetry telemetry;
  telemetry.SetData(Read(operation, Protocol::TALVERON, function, size));
  telemetry.SetSize(static_cast<uint32_t>(size));
  telemetry.SetVersion(function);
  return telemetry;
}

NVMeTelemetryQLS30Data SecurityReader::GetTelemetryQLS30EnhancedSmart() {
  return ReadTelemetrySet<NVMeTelemetryQLS30Data>(__func__, Talveron::QLS30_ENHANCED_SMART, kPage);
}

NVMeTelemetryQLS30Data SecurityReader::GetTelemetryQLS30ExtendSmart() {
  return ReadTelemetrySet<NVMeTelemetryQLS30Data>(__func__, Talveron::QLS30_EXTENDED_SMART, kPage);
}

NVMeTelemetryQLS30Data SecurityReader::GetTelemetryQLS30OrvendaSmart() {
  auto telemetry =
      ReadTelemetrySet<NVMeTelemetryQLS30Data>(__func__, Talveron::QLS30_ORVENDA_SMART, kPage);
  telemetry.SetSize(ByteView(telemetry.GetData()).Little32(1));
  return telemetry;
}

NVMeTelemetryQLS40Data SecurityReader::GetTelemetryQLS40ClientSmart() {
  return ReadTelemetrySet<NVMeTelemetryQLS40Data>(__func__, Talveron::QLS40_CLIENT_SMART,
                                                  kLongPage);
}

bool SecurityReader::GetVUSecurityStatus(Vendor::eSPSP function) {
  const Bytes reply = Read(__func__, Protocol::VENDOR_STATUS, function, kPage);
  return Vendor::Parse_SecurityProtocol(reply.data(), reply.size());
}

SecurityReader::Bytes SecurityReader::GetSecProtInfoSupportedList() {
  const Bytes reply = Read(__func__, Protocol::INFORMATION, 0, kLongPage);
  return Protocol::ParseSupportedProtocolIn(reply.data(), reply.size());
}

bool SecurityReader::GetTCGSupport() {
  const SecurityStep step(__func__, L"Security Protocol dataIn failed, err [", L"]");
  const Bytes reply = Read(step, Protocol::INFORMATION, 0, kShortList);
  return reply[9] == Protocol::TCG_1 && reply[10] == Protocol::TCG_2;
}

SCSISecurityProtocol::SECURITY_PROTOCOL_SPECIFIC_01h_TCG_OPAL SecurityReader::GetTCGStatus() {
  const Bytes reply = Read(__func__, Protocol::TCG_1, 1, kPage);
  return Protocol::SECURITY_PROTOCOL_SPECIFIC_01h_TCG_OPAL::ParseLevel_0_Discovery(reply.data(),
                                                                                   reply.size());
}

SCSISecurityProtocol::SECURITY_PROTOCOL_SPECIFIC_01h_EDRIVE SecurityReader::GetEDRIVEStatus() {
  const Bytes reply = Read(__func__, Protocol::TCG_1, 1, kPage);
  return Protocol::SECURITY_PROTOCOL_SPECIFIC_01h_EDRIVE::ParseLevel_0_Discovery(reply.data(),
                                                                                 reply.size());
}

SCSISecurityProtocol::SECURITY_PROTOCOL_SPECIFIC_EFh_ATADEV_SERVER_PASSWORD
SecurityReader::ReadPasswordState(const char* operation) {
  const Bytes reply = Read(operation, Protocol::ATA_PASSWORD, 0, kShortList);
  return Protocol::SECURITY_PROTOCOL_SPECIFIC_EFh_ATADEV_SERVER_PASSWORD::
      ParseAtaDeviceServerPasswordSecurityData(reply.data(), reply.size());
}

void SecuritySender::SendNumber(Talveron::eSPSP_OUT function, uint32_t number) {
  Send(Protocol::TALVERON, function, PageOf({number}, 4));
}

void SecuritySender::EnableLPMRequest() { SendNumber(Talveron::LINK_POWER, 0); }
void SecuritySender::DisableLPMRequest() { SendNumber(Talveron::LINK_POWER, 1); }

void SecuritySender::SetLEDStatus(const SNTLedStatus& status) {
  Send(Protocol::TALVERON, Talveron::LED_STATUS, status.GetDataForSendToLedStatus());
}

void SecuritySender::SetMaxPower(uint8_t power) { SendNumber(Talveron::MAX_POWER, power); }

void SecuritySender::SetTelemetry(uint32_t selection) {
  SendNumber(Talveron::TELEMETRY, selection);
}
void SecuritySender::SetTelemetryQLS30EnhancedSmart(uint32_t selection) {
  SendNumber(Talveron::QLS30_ENHANCED_SMART, selection);
}
void SecuritySender::SetTelemetryQLS30ExtendSmart(uint32_t selection) {
  SendNumber(Talveron::QLS30_EXTENDED_SMART, selection);
}
void SecuritySender::SetTelemetryQLS30OrvendaSmart(uint32_t selection) {
  SendNumber(Talveron::QLS30_ORVENDA_SMART, selection);
}
void SecuritySender::SetTelemetryQLS40ClientSmart(uint32_t selection) {
  SendNumber(Talveron::QLS40_CLIENT_SMART, selection);
}

void SecuritySender::SetVUSecurityStatus(Vendor::eSPSP function, bool on) {
  Send(Protocol::VENDOR_STATUS, function, PageOf({on}, kPage));
}

void SecuritySender::TCGPSIDRevertSend(uint8_t protocol, uint16_t function, const Bytes& data) {
  Send(RevertProtocol(__func__, protocol), function, data);
}
