#include "Dev/ZOR/DeviceObjects/ata_scan.h"

#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/DeviceObjects/scan_result.h"
#include "Dev/ZOR/ZORCommands/ata_identify.h"

namespace {

IATAIdentifyDevice::IdentifyData Identify(IAtaXfer& transfer) {
  IATAIdentifyDevice::IdentifyData identity;
  ATAIdentifyDevice(transfer.Clone()).GetIdentifyData(identity);
  return identity;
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
    auto at = first, left = count;
    for (; left > kPart; at += kPart, left -= kPart) command_.ExecRead(at, kPart, size);
    command_.ExecRead(at, left, size);
  };
  const Frame frame(module_, __func__);
  return ReadSectors(count, [&] { return frame.Run(read, ScanResult); });
}

int ZORDevDMAWriteATA::ExecDMAWrite(unsigned long long first, unsigned long long count,
                                    unsigned long long size) {
  const auto write = [&] {
    if (!lba48_) lba48_ = Identify(*transfer_).IsLba48;
    if (*lba48_) return command_.ExecWriteExt(first, count, size);
    command_.ExecWrite(first, count, size);
  };
  const Frame frame(module_, __func__);
  return WriteSectors([&] { return frame.Run(write, ScanResult); });
}
