#include "Dev/ZOR/DeviceObjects/usb_nvme_scan.h"

#include <algorithm>

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/DeviceObjects/scan_result.h"
#include "Dev/ZOR/ZORCommands/bridge_identify.h"

namespace {

// `exponent` counts in pages of 4 KiB; 0 says that the drive sets no limit. No request to the
// kernel driver may be longer than 16 MiB.
unsigned LongestTransfer(unsigned exponent) {
  constexpr unsigned kPage = 4096, kUsual = 1 << 20, kDriver = 16 << 20;
  if (exponent == 0 || exponent >= 20) return kUsual;
  return static_cast<unsigned>(std::min<uint64_t>(uint64_t{kPage} << exponent, kDriver));
}

// A drive that isn't ready may answer zeros. At least one sector fits into a transfer.
uint64_t SectorSize(const NVMeIdentifyNsData& space, unsigned longestTransfer) {
  constexpr unsigned kSmallest = 9, kLargest = 31;
  const unsigned exponent = space.formatInUse.LBADS;
  if (exponent >= kSmallest && exponent <= kLargest && longestTransfer >> exponent != 0) {
    return uint64_t{1} << exponent;
  }
  throw NVMeCmdException(NVMeCmdException::UNEXPECTED_DATA, 0, nullptr);
}

template <class Command>
int Scan(const wchar_t* module, const char* operation, Command command) {
  return Frame(module, operation).Run([&]() -> int {
    try {
      command();
      return SCAN_OK;
    } catch (const ZORCommandsLExcept& e) {
      TP_LOG_AS(operation, module, Failure,
                L"ZORCommands Exception [" << static_cast<int>(e.kind) << L"]");
      return ScanResult(e.kind);
    }
  });
}

}  // namespace

int ZORUsbNVMeDevReadSCSI::ExecIdentifyDisk(unsigned) {
  return Frame(module_, __func__).Run([this] {
    SNTIdentify identify(transfer_->Clone());
    NVMeIdentifyCtrlData controller;
    identify.GetCtrlData(controller);
    longestTransfer_ = LongestTransfer(controller.MDTS);

    NVMeIdentifyNsData space;
    identify.GetNsData(space);
    sectorSize_ = SectorSize(space, longestTransfer_);
    sectors_ = space.NCAP;
  });
}

int ZORUsbNVMeDevReadSCSI::ExecDMARead(unsigned long long first, unsigned long long count,
                                       unsigned long long size) {
  const char* operation = __func__;
  return ReadSectors(count, [&] {
    return Scan(module_, operation, [&] { command_.ReadExecute(first, count, size); });
  });
}

int ZORUsbNVMeDevWriteSCSI::ExecDMAWrite(unsigned long long first, unsigned long long count,
                                         unsigned long long size) {
  const char* operation = __func__;
  return WriteSectors([&] {
    return Scan(module_, operation, [&] {
      const std::vector<unsigned char> zeros(count * size);
      command_.WriteExecute(first, count, size, zeros);
    });
  });
}
