// What can be asked of a drive, and told to it, by security protocols.
//
// Two roads carry them: the NVMe commands Security Receive and Security Send (nvme_security.h), and
// the SCSI commands SECURITY PROTOCOL IN and OUT (translated_security.h). Questions and answers are
// the same on both, so they stand here once; a road adds how to send, and what it alone offers.
//
// Every operation throws `NVMeCmdException` on failure.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/ZOR/ZORCommands/nvme_smart_log.h"
#include "Dev/ZOR/ZORCommands/vendor_records.h"
#include "Dev/ZOR/ZORCommon/security_protocol.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// 1 or 2, the protocols by which a TCG drive is reverted. Logs and throws for any other.
SCSISecurityProtocol::eSP RevertProtocol(const char* operation, uint8_t protocol);

// A question as the log calls it, and what the SCSI road reports around the result of a transfer
// that has failed.
struct SecurityStep {
  SecurityStep(const char* operation, const wchar_t* failed = L"DataIn failed, err: ",
               const wchar_t* failedEnd = L"")
      : operation(operation), failed(failed), failedEnd(failedEnd) {}

  const char* operation;
  const wchar_t *failed, *failedEnd;
};

class SecurityReader {
 public:
  using Bytes = std::vector<uint8_t>;
  using Protocol = SCSISecurityProtocol;
  using Talveron = Protocol::SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON;
  using Vendor = Protocol::SECURITY_PROTOCOL_SPECIFIC_F1h_SECURITY_VU_COMMAND;

  // The maker's drives.
  Talveron::SupportedCMDsData GetSupportedCMDs();
  NVMeSmartHealthInfo::List GetExtendedSMARTInfo();
  void GetLedStatus(SNTLedStatus& status);
  uint8_t GetMaxPower();
  NVMeTelemetryData GetTelemetry();
  NVMeTelemetryQLS30Data GetTelemetryQLS30EnhancedSmart();
  NVMeTelemetryQLS30Data GetTelemetryQLS30ExtendSmart();
  NVMeTelemetryQLS30Data GetTelemetryQLS30OrvendaSmart();
  NVMeTelemetryQLS40Data GetTelemetryQLS40ClientSmart();
  bool GetVUSecurityStatus(Vendor::eSPSP function);

  // Any drive.
  Bytes GetSecProtInfoSupportedList();
  bool GetTCGSupport();
  Protocol::SECURITY_PROTOCOL_SPECIFIC_01h_TCG_OPAL GetTCGStatus();
  Protocol::SECURITY_PROTOCOL_SPECIFIC_01h_EDRIVE GetEDRIVEStatus();

 protected:
  ~SecurityReader() = default;

  Protocol::SECURITY_PROTOCOL_SPECIFIC_EFh_ATADEV_SERVER_PASSWORD ReadPasswordState(
      const char* operation);

  Bytes Read(const SecurityStep& step, Protocol::eSP protocol, uint16_t function, size_t size);

 private:
  template <class Telemetry>
  Telemetry ReadTelemetrySet(const char* operation, Talveron::Function function, size_t size);

  // Fills `reply`, which holds zeros.
  virtual void Receive(const SecurityStep& step, Protocol::eSP protocol, uint16_t function,
                       Bytes& reply) = 0;
};

class SecuritySender {
 public:
  using Bytes = std::vector<uint8_t>;
  using Protocol = SCSISecurityProtocol;
  using Talveron = Protocol::SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON;
  using Vendor = Protocol::SECURITY_PROTOCOL_SPECIFIC_F1h_SECURITY_VU_COMMAND;

  // The maker's drives.
  void EnableLPMRequest();  // low-power mode
  void DisableLPMRequest();
  void SetLEDStatus(const SNTLedStatus& status);
  void SetMaxPower(uint8_t power);
  void SetTelemetry(uint32_t selection);
  void SetTelemetryQLS30EnhancedSmart(uint32_t selection);
  void SetTelemetryQLS30ExtendSmart(uint32_t selection);
  void SetTelemetryQLS30OrvendaSmart(uint32_t selection);
  void SetTelemetryQLS40ClientSmart(uint32_t selection);
  void SetVUSecurityStatus(Vendor::eSPSP function, bool on);

  // The revert of a TCG drive by the code on its label. Protocols 1 and 2 only.
  void TCGPSIDRevertSend(uint8_t protocol, uint16_t function, const Bytes& data);

 protected:
  ~SecuritySender() = default;
  void SendNumber(Talveron::eSPSP_OUT function, uint32_t number);  // as 4 bytes

  virtual void Send(Protocol::eSP protocol, uint16_t function, const Bytes& data,
                    unsigned timeout = kCommandTimeout) = 0;
};
