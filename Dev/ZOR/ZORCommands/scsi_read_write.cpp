#include "Dev/ZOR/ZORCommands/scsi_read_write.h"

#include <array>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/bridge_sense.h"
#include "Dev/ZOR/ZORCommon/errors.h"

namespace {

using Block = std::array<unsigned char, 16>;

// READ (16) or WRITE (16).
Block Sectors(unsigned char code, uint64_t first, uint64_t count) {
  Block block{code};
  PutBig(block, 2, first, 8);
  PutBig(block, 10, count, 4);
  return block;
}

// Of a command that has just been sent, with the transfer's result.
eSILC_Err Outcome(IScsiXfer& transfer, int sent) {
  if (sent != SILC_OK) {
    return transfer.lastError == ENODEV ? SILC_OPEN_FAILED : static_cast<eSILC_Err>(sent);
  }
  const int key = SenseKeyOf(transfer);
  if (key == ParsedSense::MEDIUM_ERROR) return SILC_UNCORRECTABLE;
  if (MayBeAskedAgain(key)) return SILC_BUSY;
  return key > ParsedSense::RECOVERED_ERROR ? SILC_SCSI_REQUEST_FAILED : SILC_OK;
}

}  // namespace

void ScsiReadWrite::ReadExecute(unsigned long long first, unsigned long long count,
                                unsigned long long size) {
  const CloseAtEnd<IScsiXfer> close{*transfer_};
  data_.resize(count * size);
  Block block = Sectors(0x88, first, count);
  const int sent = transfer_->DataIn(block.data(), block.size(), data_, kCommandTimeout);
  const eSILC_Err outcome = Outcome(*transfer_, sent);
  if (outcome == SILC_OK) return;
  TP_LOG(L"SCSIReadDevice", Failure, L"SCSI Read failed.");
  throw ZORCommandsLExcept(outcome, errno, nullptr);
}

void ScsiReadWrite::WriteExecute(unsigned long long first, unsigned long long count,
                                 unsigned long long, const std::vector<unsigned char>& data) {
  const CloseAtEnd<IScsiXfer> close{*transfer_};
  Block block = Sectors(0x8A, first, count);
  const int sent = transfer_->DataOut(block.data(), block.size(), data, kCommandTimeout);
  const eSILC_Err outcome = Outcome(*transfer_, sent);
  if (outcome == SILC_OK) return;
  TP_LOG(L"SCSIWriteDevice", Failure, L"Ioctl failed");
  throw ZORCommandsLExcept(outcome, errno, nullptr);
}
