#include "Dev/ZOR/DeviceObjects/ata_scan.h"

#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/ZORCommands/ata_identify.h"

namespace {

IATAIdentifyDevice::IdentifyData Identify(IAtaXfer& transfer) {
  IATAIdentifyDevice::IdentifyData identity;
  ATAIdentifyDevice(transfer.Clone()).GetIdentifyData(identity);
  return identity;
}

int WriteResult(int kind) {
  if (kind == SILC_OPEN_FAILED) return SCAN_UNREACHABLE;
  return kind == SILC_BUSY ? SCAN_BUSY : SCAN_FAILED;
}

int ReadResult(int kind) {
  return kind == SILC_UNCORRECTABLE ? SCAN_UNCORRECTABLE : WriteResult(kind);
}

}  // namespace

int ZORDevDMAReadATA::ExecIdentifyDisk(unsigned) {
  return Frame(module_, __func__).Run([this] {
    const auto identity = Identify(*transfer_);
    // Callers count the sectors of a transfer by it.
    if (identity.LogicalSectorSize == 0 || identity.LogicalSectorSize > GetMaxXferLen()) {
      throw ZORCommandsLExcept(SILC_DEVICE_ERROR, 0, nullptr);
    }
    m_Is48bitSupported = identity.IsLba48;
    m_SectorSize = identity.LogicalSectorSize;
    m_MaxLBA = identity.UserAddressableSectors;
  });
}

int ZORDevDMAReadATA::ExecDMARead(unsigned long long first, unsigned long long count,
                                  unsigned long long size) {
  const auto read = [&] {
    if (m_Is48bitSupported) return command_.ExecReadExt(first, count, size);
    constexpr unsigned kPart = ATADevDMARead::kMostSectors;
    for (; count > kPart; first += kPart, count -= kPart) command_.ExecRead(first, kPart, size);
    command_.ExecRead(first, count, size);
  };
  return Frame(module_, __func__).Run(read, ReadResult);
}

int ZORDevDMAWriteATA::ExecDMAWrite(unsigned long long first, unsigned long long count,
                                    unsigned long long size) {
  const auto write = [&] {
    if (!lba48_) lba48_ = Identify(*transfer_).IsLba48;
    if (*lba48_) return command_.ExecWriteExt(first, count, size);
    command_.ExecWrite(first, count, size);
  };
  return Frame(module_, __func__).Run(write, WriteResult);
}
