#include "Dev/ZOR/DeviceObjects/ata_firmware_update.h"

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/DeviceObjects/frame.h"

int ZORDevFWUpdateAta::Execute() {
  return Frame(module_).Run([this] { return _ExecuteImp(); }, AtaFirmwareResult);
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
