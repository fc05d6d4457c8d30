// Security protocols by NVMe commands. What can be asked and told: security_functions.h.

#pragma once

#include <string>

#include "Dev/ZOR/ZORCommands/security_functions.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class NVMeSecurityReceive : public SecurityReader {
 public:
  explicit NVMeSecurityReceive(INVMeXfer* transfer) : transfer_(transfer) {}  // takes it over

  // The drive's answer to `SendAuthCommand`, 512 bytes.
  Bytes GetAuthCommandResp(uint16_t function);

  std::string GetVendorSpecificReadBuffer();  // the version of the supported vendor commands

  Protocol::SECURITY_PROTOCOL_SPECIFIC_EFh_ATADEV_SERVER_PASSWORD GetSecurityData();
  Bytes TCGPSIDRevertReceive(uint8_t protocol, uint16_t function);

 private:
  void Receive(const SecurityStep& step, Protocol::eSP protocol, uint16_t function,
               Bytes& reply) override;

  Owned<INVMeXfer> transfer_;
};

class NVMeSecuritySend : public SecuritySender {
 public:
  explicit NVMeSecuritySend(INVMeXfer* transfer) : transfer_(transfer) {}  // takes it over

  void SendAuthCommand(const Bytes& payload, uint16_t function);
  void DisablePMRequest() { DisableLPMRequest(); }
  void Class0PSIDRevertSend(const Bytes& data);

 private:
  void Send(Protocol::eSP protocol, uint16_t function, const Bytes& data,
            unsigned timeout = kCommandTimeout) override;

  Owned<INVMeXfer> transfer_;
};
