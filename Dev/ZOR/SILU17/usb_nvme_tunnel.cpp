// NVMe commands that the bridge of a USB-NVMe drive passes on: firmware and secure erase.

#include "Dev/ZOR/SILU17/usb_nvme_drive.h"
#include "Dev/ZOR/ZORCommands/bridge_identify.h"
#include "Dev/ZOR/ZORCommands/bridge_tunnel.h"
#include "Dev/ZOR/ZORCommon/nvme_commands.h"

int ZOR_UsbNVMeWithTCG::RunThroughBridge(const char* operation, const NVMeAdminCommandSet& command,
                                         Bytes* data, bool mayNeedReset) {
  Bytes nothing;
  const unsigned timeout = data ? kTimeout : kSlowTimeout;  // those without data change the flash
  const BridgeTunnel tunnel{*m_pScsiXfer, timeout, kModule, operation};
  const auto completion = data ? tunnel.Run(command, BridgeTunnel::TO_DRIVE, *data)
                               : tunnel.Run(command, BridgeTunnel::NO_DATA, nothing);
  if (!completion) return eResult_Failed;
  if (completion->Ok() || (mayNeedReset && nvme::NeedsReset(*completion))) return eResult_Done;
  TP_LOG_AS(operation, kModule, Failure, L"Not expected status code");
  return eResult_Failed;
}

int ZOR_UsbNVMeWithTCG::FirmwareImageDownload(Bytes& chunk, unsigned long offset) {
  return Guarded(__func__, [&] {
    const auto download =
        nvme::DownloadFirmware(static_cast<uint32_t>(chunk.size()), static_cast<uint32_t>(offset));
    return RunThroughBridge("FirmwareImageDownload", download, &chunk);
  });
}

int ZOR_UsbNVMeWithTCG::FirmwareImageCommit() {
  return Guarded(__func__, [&] {
    const auto commit = nvme::CommitFirmware(0, nvme::AFTER_RESET);  // into a slot of its choice
    return RunThroughBridge("FirmwareImageCommit", commit, nullptr, true);
  });
}

int ZOR_UsbNVMeWithTCG::SecureErase() {
  constexpr char kOperation[] = "SecureErase";
  const auto erase = [&] {
    NVMeAdminCommandSet format;
    format.OPC = 0x80;
    format.NSID = nvme::kAllNamespaces;
    format.CDW10 = 2 << 9;  // a cryptographic erase
    return RunThroughBridge(kOperation, format);
  };
  const int result = Guarded(kOperation, erase, L"std::exception[", L"]");
  return result == eResult_Done ? eResult_Done : eResult_Failed;
}

int ZOR_UsbNVMeWithTCG::GetRbuf(unsigned int& value) {
  constexpr char kOperation[] = "GetRbuf";
  value = 0;
  return Guarded(kOperation, [&] {
    if (SNTIdentify(m_pScsiXfer->Clone()).GetRBuf(value)) return eResult_Done;
    TP_LOG_AS(kOperation, kModule, Failure, L"Failed to get buffer");
    return eResult_Failed;
  });
}
