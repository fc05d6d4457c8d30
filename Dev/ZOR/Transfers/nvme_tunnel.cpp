#include "Dev/ZOR/Transfers/nvme_tunnel.h"

#include <algorithm>
#include <array>

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/drive_address.h"
#include "Dev/ZOR/ZORCommon/driver_channel.h"
#include "Dev/ZOR/ZORCommon/nvme_commands.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

namespace {

constexpr wchar_t kModule[] = L"SILUX";

}  // namespace

int MacNVMeXferRealtekVU::SendAdminCmd_NonData(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned timeout) {
  return _SendCmd({ADMIN, NONE, cqe, sqe, nullptr, 0, timeout});
}
int MacNVMeXferRealtekVU::SendAdminCmd_DataOut(NVMeCQE* cqe, const NVMeSQE* sqe,
                                               unsigned char* data, unsigned length,
                                               unsigned timeout) {
  return _SendCmd({ADMIN, OUT, cqe, sqe, data, length, timeout});
}
int MacNVMeXferRealtekVU::SendAdminCmd_DataIn(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data,
                                              unsigned length, unsigned timeout) {
  return _SendCmd({ADMIN, IN, cqe, sqe, data, length, timeout});
}
int MacNVMeXferRealtekVU::SendNVMCmd_NonData(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned timeout) {
  return _SendCmd({NVM, NONE, cqe, sqe, nullptr, 0, timeout});
}
int MacNVMeXferRealtekVU::SendNVMCmd_DataOut(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data,
                                             unsigned length, unsigned timeout) {
  return _SendCmd({NVM, OUT, cqe, sqe, data, length, timeout});
}
int MacNVMeXferRealtekVU::SendNVMCmd_DataIn(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data,
                                            unsigned length, unsigned timeout) {
  return _SendCmd({NVM, IN, cqe, sqe, data, length, timeout});
}

int MacNVMeXferRealtekVU::_SendCmd(const Command& command) {
  if (!Resolve()) return SILC_NOT_SENT;
  const int result = _TrySendingCmd(command);
  if (result == SILC_FAILED || result == SILC_STATUS_NOT_GOOD) {
    TP_LOG(kModule, Failure, L"RTK cmd failed, err: " << result);
  }
  return result;
}

int MacNVMeXferRealtekVU::_TrySendingCmd(const Command& command) try {
  const Owned<IDriveTurn> turn(TakeTurn());
  if (!turn) return SILC_FAILED;
  int result = _SendPhase1Cmd(command);
  if (result == SILC_OK) result = _SendPhase2Cmd(command);
  if (result == SILC_OK) result = _SendPhase3Cmd(command);
  return result;
} catch (const std::exception& e) {
  TP_LOG(kModule, Failure, L"std::exception [" << e.what() << L"]");
  return SILC_STD_EXCEPTION;
}

int MacNVMeXferRealtekVU::_SendPhase1Cmd(const Command& command) {
  NVMeSQE entry = *command.sqe;
  return Send({0xE5, 0x40, 0x00, 0xF7, command.set}, entry.bytes, sizeof entry.bytes,
              MacDriverUtility::TO_DRIVE, command.timeout);
}

int MacNVMeXferRealtekVU::_SendPhase2Cmd(const Command& command) {
  const bool in = command.direction == IN;
  const auto length = [&](int shift) { return static_cast<uint8_t>(command.length >> shift); };
  const Cdb cdb = {in ? uint8_t{0xE4} : uint8_t{0xE5},
                   length(0),
                   length(8),
                   0xF8,
                   length(16),
                   length(24),
                   command.direction};
  return Send(cdb, command.data, command.length,
              in ? MacDriverUtility::FROM_DRIVE : MacDriverUtility::TO_DRIVE, command.timeout);
}

int MacNVMeXferRealtekVU::_SendPhase3Cmd(const Command& command) {
  NVMeCQE entry;
  const int result = Send({0xE4, 0x10, 0x00, 0xF9}, reinterpret_cast<unsigned char*>(entry.dwords),
                          sizeof entry.dwords, MacDriverUtility::FROM_DRIVE, command.timeout);
  if (result == SILC_OK) *command.cqe = entry;
  return result;
}

int MacNVMeXferRealtekVU::Send(const Cdb& cdb, unsigned char* data, unsigned long length,
                               unsigned char direction, unsigned timeout) {
  unsigned char sense[32] = {};
  unsigned char status = 0;
  if (MacDriverUtility::SendSCSIcmd(entryId_, cdb.data(), cdb.size(), data, length, direction,
                                    timeout, sense, sizeof sense,
                                    &status) != MacDriverUtility::COMPLETED) {
    return SILC_FAILED;
  }
  return status == 0 ? SILC_OK : SILC_STATUS_NOT_GOOD;
}

bool MacNVMeXferRealtekVU::Resolve() {
  if (entryId_ == 0) entryId_ = RegistryId(path_.c_str(), "entry_id:").value_or(0);
  return entryId_ != 0;
}

bool MacNVMeXferRealtekVU::IsThirdPartyVUCSupport() {
  Resolve();
  unsigned char inquiry[36] = {};
  if (Send({0x12, 0, 0, 0, sizeof inquiry}, inquiry, sizeof inquiry, MacDriverUtility::FROM_DRIVE,
           kCommandTimeout) != SILC_OK) {
    return true;
  }

  NVMeSQE sqe;
  const std::vector<uint8_t> entry = nvme::IdentifyController().ToRawSQE();
  std::copy(entry.begin(), entry.end(), sqe.bytes);
  NVMeCQE cqe;
  std::vector<unsigned char> data(4096);
  return _TrySendingCmd({ADMIN, IN, &cqe, &sqe, data.data(), static_cast<unsigned>(data.size()),
                         kCommandTimeout}) == SILC_OK;
}
