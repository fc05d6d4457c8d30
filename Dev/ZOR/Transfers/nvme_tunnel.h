// NVMe commands for a drive behind a Realtek card reader.
//
// The reader takes each command in three SCSI commands: the 64-byte submission entry, the data, the
// 16-byte completion entry. A phase that fails ends the command.

#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "Dev/ZOR/Transfers/drive_turns.h"
#include "Dev/ZOR/ZORCommon/nvme_transfer.h"

// 1: all three phases took place, and the completion entry holds the drive's answer. 2: a phase was
// not delivered. 13: the reader refused one. 3: the path names no driver.
class MacNVMeXferRealtekVU : public INVMeXfer {
 public:
  explicit MacNVMeXferRealtekVU(const char* devicePath) : path_(devicePath ? devicePath : "") {}

  void Release() override { delete this; }
  INVMeXfer* Clone() override { return new MacNVMeXferRealtekVU(path_.c_str()); }
  IDriveTurn* TakeTurn() override { return TakeTurnAt(path_); }

  // Tries the tunnel. Also true when the reader doesn't even answer INQUIRY.
  bool IsThirdPartyVUCSupport() override;

  int SendAdminCmd_NonData(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned timeout) override;
  int SendAdminCmd_DataOut(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data, unsigned length,
                           unsigned timeout) override;
  int SendAdminCmd_DataIn(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data, unsigned length,
                          unsigned timeout) override;
  int SendNVMCmd_NonData(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned timeout) override;
  int SendNVMCmd_DataOut(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data, unsigned length,
                         unsigned timeout) override;
  int SendNVMCmd_DataIn(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data, unsigned length,
                        unsigned timeout) override;

 private:
  using Cdb = std::array<uint8_t, 16>;
  enum RTKVUCmdSet : uint8_t { ADMIN = 0, NVM = 1 };
  enum RTKVUDir : uint8_t { NONE = 0, IN = 1, OUT = 2 };
  struct Command {
    RTKVUCmdSet set;
    RTKVUDir direction;
    NVMeCQE* cqe;
    const NVMeSQE* sqe;
    unsigned char* data;
    unsigned length;
    unsigned timeout;
  };

  int _SendCmd(const Command& command);
  int _TrySendingCmd(const Command& command);
  int _SendPhase1Cmd(const Command& command);
  int _SendPhase2Cmd(const Command& command);
  int _SendPhase3Cmd(const Command& command);
  int Send(const Cdb& cdb, unsigned char* data, unsigned long length, unsigned char direction,
           unsigned timeout);
  bool Resolve();

  std::string path_;
  uint64_t entryId_ = 0;  // 0: not known yet
};
