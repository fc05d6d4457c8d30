#include "Dev/ZOR/ZORCommands/bridge_log_page.h"

#include <cstring>

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/bridge_sense.h"
#include "Dev/ZOR/ZORCommon/errors.h"

namespace {

using Bytes = std::vector<uint8_t>;
using Protocol = SCSISecurityProtocol;
using Talveron = Protocol::SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON;

constexpr unsigned kTimeout = 15;

// One phase of the tunnel.
struct Phase {
  uint8_t opcode;
  uint8_t step;
};
constexpr Phase kSubmit = {0xEA, 0x80};
constexpr Phase kReadData = {0xEB, 0x81};
constexpr Phase kComplete = {0xEB, 0x82};

class Tunnel {
 public:
  Tunnel(const char* operation, IScsiXfer& transfer) : operation_(operation), transfer_(transfer) {}

  // The `size` bytes that the command reads; nothing when it failed. The operation may say that a
  // drive which doesn't know the command is nothing to write about.
  Bytes Read(const NVMeAdminCommandSet& command, size_t size, bool mayBeUnknown = false) {
    Bytes entry = command.ToRawSQE();
    Bytes reply(size);
    Bytes end(16);
    if (!Send(kSubmit, entry) || !Send(kReadData, reply) || !Send(kComplete, end)) return {};

    uint32_t dwords[4];
    std::memcpy(dwords, end.data(), sizeof dwords);
    const NVMeCQE completion = NVMeCQE().MakeCQE(dwords);
    if (completion.Ok()) return reply;
    const bool isUnknown = completion.SCT == 0 && completion.SCG == 2;
    if (!mayBeUnknown || !isUnknown) {
      TP_LOG_AS(operation_, L"ZORCommands", Failure, L"Not expected status code");
    }
    return {};
  }

 private:
  bool Send(const Phase& phase, Bytes& data) {
    const auto byte = [&](int shift) { return static_cast<uint8_t>(data.size() >> shift); };
    uint8_t block[16] = {phase.opcode, 0x5A,     phase.step, 0,      1, 0, 0, 0, 0, 0,
                         byte(24),     byte(16), byte(8),    byte(0)};
    const bool out = phase.opcode == kSubmit.opcode;
    const int result = out ? transfer_.DataOut(block, sizeof block, data, kTimeout)
                           : transfer_.DataIn(block, sizeof block, data, kTimeout);
    if (result != SILC_OK) {
      TP_LOG_AS(operation_, L"ZORCommands", Failure,
                (out ? L"Failed DataOut, ret: " : L"Failed DataIn, ret: ") << result);
      return false;
    }
    if (const int key = SenseKeyOf(transfer_); key > ParsedSense::RECOVERED_ERROR) {
      TP_LOG_AS(operation_, L"ZORCommands", Failure, L"Status is not ok, sense key: " << key);
      return false;
    }
    return true;
  }

  const char* operation_;
  IScsiXfer& transfer_;
};

NVMeAdminCommandSet VendorRead(Talveron::eSPSP_IN function, uint32_t length) {
  NVMeAdminCommandSet command;
  command.OPC = 0x82;
  command.CDW10 = uint32_t{Protocol::TALVERON} << 24 | uint32_t{function} << 8;
  command.CDW11 = length;
  return command;
}

}  // namespace

NVMeSmartHealthInfo::List SNTGetLogPage::GetSmartAndHealthInfo(bool extended) try {
  constexpr size_t kSize = 4096;
  NVMeAdminCommandSet command;
  command.OPC = 0x02;
  command.NSID = 0xFFFFFFFF;
  command.CDW10 = (kSize / 4 - 1) << 16 | 0x02;
  const Bytes log = Tunnel(__func__, *transfer_).Read(command, kSize);
  if (log.empty()) return {};
  return NVMeSmartHealthInfo::ParseAndCreateSmart(log, extended);
} catch (const NVMeCmdException& e) {
  TP_LOG(L"ZORCommands", Failure, L"NVMe Command Exception, errorCode: " << e.kind);
  return {};
}

NVMeSmartHealthInfo::List SNTGetLogPage::GetExtendedSmartInfo() {
  const Bytes data =
      Tunnel(__func__, *transfer_).Read(VendorRead(Talveron::EXTENDED_SMART, 512), 512, true);
  if (data.empty()) return {};
  return NVMeSmartHealthInfo::ParseAndCreateExtSmart(data);
}

CMDStatusData SNTGetLogPage::GetCMDStatus() {
  CMDStatusData status;
  status.Parse(Tunnel(__func__, *transfer_).Read(VendorRead(Talveron::COMMAND_STATUS, 16), 512));
  return status;
}

SNTGetLogPage::SupportedCMDsData SNTGetLogPage::GetSupportedCMDs() {
  SupportedCMDsData commands;
  const Bytes reply =
      Tunnel(__func__, *transfer_).Read(VendorRead(Talveron::SUPPORTED_COMMANDS, 4096), 4096);
  if (!reply.empty()) commands.Parse(reply);
  return commands;
}
