#include "Dev/ZOR/DeviceObjects/ata_firmware_update.h"

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/DeviceObjects/frame.h"

namespace {

// What a refused command means to the update, by the kind of its exception.
int ResultOf(int kind) {
  constexpr int kFirstNvmeKind = SILC_NVME_FAILED, kLastNvmeKind = 22;
  switch (kind) {
    case SILC_STD_EXCEPTION:
      return DEV_STD_EXCEPTION;
    case SILC_SCSI_REQUEST_FAILED:
      return DEV_REQUEST_FAILED;
    case SILC_OPEN_FAILED:
      return DEV_OPEN_FAILED;
    case SILC_BUSY:
      return DEV_BUSY;
  }
  if (kind >= kFirstNvmeKind && kind <= kLastNvmeKind) {
    return DEV_TRANSFER_FAILED + kind - kFirstNvmeKind;
  }
  return DEV_FAILED;
}

}  // namespace

int ZORDevFWUpdateAta::Execute() {
  return Frame(module_).Run([this] { return _ExecuteImp(); }, ResultOf);
}

int ZORDevFWUpdateAta::_ExecuteImp() {
  constexpr unsigned kBlock = ATAFwUpdateDevice::kBlock;
  const unsigned blocks = size_ / kBlock;
  if (image_ == nullptr || blocks == 0 || size_ % kBlock != 0 ||
      blocks > ATAFwUpdateDevice::kMostBlocks) {
    TP_LOG_AS("Execute", module_, Failure, L"Unexpected firmware size: " << size_);
    return DEV_FAILED;
  }
  for (unsigned n = 0; n < blocks; ++n) command_.UpdateFW(image_ + n * kBlock, n);
  return DEV_OK;
}
