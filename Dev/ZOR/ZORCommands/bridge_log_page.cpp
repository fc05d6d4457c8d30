#include "Dev/ZOR/ZORCommands/bridge_log_page.h"

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/bridge_tunnel.h"
#include "Dev/ZOR/ZORCommands/nvme_log_page.h"
#include "Dev/ZOR/ZORCommon/errors.h"
#include "Dev/ZOR/ZORCommon/nvme_commands.h"

namespace {

using Bytes = std::vector<uint8_t>;
using Protocol = SCSISecurityProtocol;
using Talveron = Protocol::SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON;

// The `size` bytes that the command reads; nothing when it failed. The operation may say that a
// drive which doesn't know the command is nothing to write about.
Bytes Read(const char* operation, IScsiXfer& transfer, const NVMeAdminCommandSet& command,
           size_t size, bool mayBeUnknown = false) {
  Bytes reply(size);
  const auto completion = BridgeTunnel{transfer, kCommandTimeout, L"ZORCommands", operation}.Run(
      command, BridgeTunnel::FROM_DRIVE, reply);
  if (!completion) return {};
  if (completion->Ok()) return reply;
  const bool isUnknown = completion->SCT == 0 && completion->SCG == 2;
  if (!mayBeUnknown || !isUnknown) {
    TP_LOG_AS(operation, L"ZORCommands", Failure, L"Not expected status code");
  }
  return {};
}

NVMeAdminCommandSet VendorRead(Talveron::eSPSP_IN function, uint32_t length) {
  return nvme::SecurityReceive(Protocol::TALVERON, function, length);
}

}  // namespace

NVMeSmartHealthInfo::List SNTGetLogPage::GetSmartAndHealthInfo(bool extended) try {
  constexpr size_t kSize = 4096;
  const Bytes log =
      Read(__func__, *transfer_, nvme::GetLogPage(NVMeGetLogPage::SMART_HEALTH, kSize), kSize);
  if (log.empty()) return {};
  return NVMeSmartHealthInfo::ParseAndCreateSmart(log, extended);
} catch (const NVMeCmdException& e) {
  TP_LOG(L"ZORCommands", Failure, L"NVMe Command Exception, errorCode: " << e.kind);
  return {};
}

NVMeSmartHealthInfo::List SNTGetLogPage::GetExtendedSmartInfo() {
  const Bytes data =
      Read(__func__, *transfer_, VendorRead(Talveron::EXTENDED_SMART, 512), 512, true);
  if (data.empty()) return {};
  return NVMeSmartHealthInfo::ParseAndCreateExtSmart(data);
}

CMDStatusData SNTGetLogPage::GetCMDStatus() {
  CMDStatusData status;
  status.Parse(Read(__func__, *transfer_, VendorRead(Talveron::COMMAND_STATUS, 16), 512));
  return status;
}

SNTGetLogPage::SupportedCMDsData SNTGetLogPage::GetSupportedCMDs() {
  SupportedCMDsData commands;
  const Bytes reply =
      Read(__func__, *transfer_, VendorRead(Talveron::SUPPORTED_COMMANDS, 4096), 4096);
  if (!reply.empty()) commands.Parse(reply);
  return commands;
}
