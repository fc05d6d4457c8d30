// NVMe commands that the bridge of a USB-NVMe drive passes on: firmware and secure erase.
//
// A command takes three blocks: its submission entry; its data, or a block without data that runs
// it; its completion entry. When the drive refuses the command, only the completion says so.

#include <cstring>

#include "Dev/ZOR/SILU17/usb_nvme_drive.h"
#include "Dev/ZOR/ZORCommands/bridge_identify.h"

namespace {

enum Opcode : uint32_t { FIRMWARE_COMMIT = 0x10, FIRMWARE_DOWNLOAD = 0x11, FORMAT_NVM = 0x80 };

constexpr uint32_t kAllNamespaces = 0xFFFFFFFF;
constexpr uint32_t kCryptographicErase = 2 << 9;
constexpr uint32_t kUseAfterReset = 1 << 3;

// A phase's first and third byte, and what is logged when it fails.
struct Phase {
  uint8_t opcode;
  uint8_t step;
  const wchar_t* failure;
};
constexpr uint8_t kToBridge = 0xEA, kOther = 0xEB;
constexpr Phase kSubmit = {kToBridge, 0x80, L"Failed DataOut, ret: "};
constexpr Phase kSendData = {kToBridge, 0x81, L"Failed DataOut, ret: "};
constexpr Phase kRun = {kOther, 0x81, L"Failed NonData, ret: "};
constexpr Phase kComplete = {kOther, 0x82, L"Failed DataIn, ret: "};

int Verdict(const char* operation, bool succeeded) {
  if (succeeded) return ISIL_PortableSSD::eResult_Done;
  TP_LOG_AS(operation, kModule, Failure, L"Not expected status code");
  return ISIL_PortableSSD::eResult_Failed;
}

}  // namespace

std::optional<NVMeCQE> ZOR_UsbNVMeWithTCG::RunThroughBridge(const char* operation,
                                                            const NVMeAdminCommandSet& command,
                                                            Bytes* data) {
  const unsigned char direction = data ? 2 : 0;  // the command's, in all of its phases
  const auto passes = [&](const Phase& phase, Bytes& bytes) {
    const auto byte = [&](int shift) { return static_cast<unsigned char>(bytes.size() >> shift); };
    unsigned char block[16] = {phase.opcode, 0x5A,     phase.step, 0,      direction, 0, 0, 0, 0, 0,
                               byte(24),     byte(16), byte(8),    byte(0)};
    IScsiXfer& transfer = *m_pScsiXfer;
    const int result =
        Judge(phase.opcode == kToBridge ? transfer.DataOut(block, sizeof block, bytes, kTimeout)
              : bytes.empty()           ? transfer.NonData(block, sizeof block, kTimeout)
                                        : transfer.DataIn(block, sizeof block, bytes, kTimeout));
    if (result != SILC_OK) TP_LOG_AS(operation, kModule, Failure, phase.failure << result);
    return result == SILC_OK;
  };

  Bytes entry = command.ToRawSQE(), nothing, completion(16);
  if (!passes(kSubmit, entry) || !(data ? passes(kSendData, *data) : passes(kRun, nothing)) ||
      !passes(kComplete, completion)) {
    return std::nullopt;
  }
  uint32_t dwords[4];
  std::memcpy(dwords, completion.data(), sizeof dwords);
  return NVMeCQE().MakeCQE(dwords);
}

int ZOR_UsbNVMeWithTCG::FirmwareImageDownload(Bytes& chunk, unsigned long offset) {
  constexpr char kOperation[] = "FirmwareImageDownload";
  return Guarded(kOperation, [&]() -> int {
    NVMeAdminCommandSet download;
    download.OPC = FIRMWARE_DOWNLOAD;
    download.CDW10 = static_cast<uint32_t>(chunk.size() / 4 - 1);
    download.CDW11 = static_cast<uint32_t>(offset / 4);
    const auto completion = RunThroughBridge(kOperation, download, &chunk);
    return completion ? Verdict(kOperation, completion->Ok()) : eResult_Failed;
  });
}

int ZOR_UsbNVMeWithTCG::FirmwareImageCommit() {
  constexpr char kOperation[] = "FirmwareImageCommit";
  return Guarded(kOperation, [&]() -> int {
    NVMeAdminCommandSet commit;
    commit.OPC = FIRMWARE_COMMIT;
    commit.CDW10 = kUseAfterReset;
    const auto completion = RunThroughBridge(kOperation, commit);
    if (!completion) return eResult_Failed;
    const bool needsReset = completion->SCT == 1 && completion->SCC == 0x0B;
    return Verdict(kOperation, completion->Ok() || needsReset);
  });
}

int ZOR_UsbNVMeWithTCG::SecureErase() {
  constexpr char kOperation[] = "SecureErase";
  const auto erase = [&]() -> int {
    NVMeAdminCommandSet format;
    format.OPC = FORMAT_NVM;
    format.NSID = kAllNamespaces;
    format.CDW10 = kCryptographicErase;
    const auto completion = RunThroughBridge(kOperation, format);
    return completion ? Verdict(kOperation, completion->Ok()) : eResult_Failed;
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
