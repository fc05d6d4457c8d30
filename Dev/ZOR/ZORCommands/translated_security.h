// Security protocols by SCSI commands that a bridge or a driver translates for an NVMe drive. What
// can be asked and told: security_functions.h.
//
// The maker's protocol also tunnels NVMe commands: `SNTSecurityProtocolOut` makes a request, and
// `SNTSecurityProtocolIn` fetches its answer.

#pragma once

#include "Dev/ZOR/ZORCommands/nvme_log_page.h"
#include "Dev/ZOR/ZORCommands/security_functions.h"
#include "Dev/ZOR/ZORCommon/nvme_identify.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

struct NVMeDeviceSelfTest {
  enum eSTC : uint8_t { SHORT = 0x1, EXTENDED = 0x2, ABORT = 0xF };
};

class SNTSecurityProtocolOut : public SecuritySender {
 public:
  explicit SNTSecurityProtocolOut(ISNTXfer* transfer) : transfer_(transfer) {}  // takes it over

  void SendAuthPayload(const uint8_t* payload, uint32_t size);  // 512 bytes, or nothing is sent

  // Each is answered by the getter of `SNTSecurityProtocolIn` with the like name.
  void IdentifyCtrlRequest();
  void IdentifyNsRequest(uint32_t nsid);
  void GetLogPageRequest(NVMeGetLogPage::eLID page);
  void SetDebugQLS30LogInfoNVMeVU(uint32_t first, uint32_t second);
  void SetDebugQLS30LogDataNVMeVU(uint32_t first, uint32_t second, uint32_t third);

  // Have no answer of their own.
  void FormatNVM(uint32_t nsid);
  void OROMDownload(const Bytes& image);
  void DeviceSelfTest(NVMeDeviceSelfTest::eSTC test);
  void Class0PSIDRevert(const Bytes& data);

 private:
  void Send(Protocol::eSP protocol, uint16_t function, const Bytes& data,
            unsigned timeout = kCommandTimeout) override;

  Owned<ISNTXfer> transfer_;
};

// The only command object that doesn't own its transfer: it borrows that of its user.
class SNTSecurityProtocolIn : public SecurityReader {
 public:
  explicit SNTSecurityProtocolIn(ISNTXfer& transfer) : transfer_(transfer) {}

  // The drive's answer to `SendAuthPayload`. `size` is 512, or nothing is sent. `out` is untouched
  // on failure.
  void GetAuthResponse(uint8_t* out, uint32_t size);

  CMDStatusData GetCMDStatus();
  NVMeIdentifyCtrlData GetIdentifyCtrlResponse();
  NVMeIdentifyNsData GetIdentifyNsResponse();
  NVMeSmartHealthInfo::List GetLogPageResponse_SmartAndHealthInfo(bool extended);
  Bytes GetLogPageResponse_DevSelfTestInfo();

  // Reads `length` bytes and takes the numbers at the two offsets from them. Throws kind 4 when one
  // doesn't lie within.
  void GetDebugQLS30LogInfoNVMeVU(uint32_t& first, uint32_t& second, uint32_t firstOffset,
                                  uint32_t secondOffset, uint32_t length);
  void GetDebugQLS30LogDataNVMeVU(Bytes& data, uint32_t length);

  Protocol::SECURITY_PROTOCOL_SPECIFIC_EFh_ATADEV_SERVER_PASSWORD GetAtaDevServerPswdData();
  Bytes PSIDRevertReceive(uint8_t protocol, uint16_t function);

  // Any function, by its number. The size of `data` is what the drive is asked for.
  void _SendTalveronCMD_Recv(Talveron::eSPSP_IN function, Bytes& data, unsigned timeout);
  void _SendOEMCMD_Recv(uint16_t function, Bytes& data, unsigned timeout);
  void _DoSecurityProtocolIn(Protocol::eSP protocol, uint16_t function, Bytes& data,
                             unsigned timeout);

 private:
  void Receive(const SecurityStep& step, Protocol::eSP protocol, uint16_t function,
               Bytes& reply) override;

  ISNTXfer& transfer_;  // the user's
};
