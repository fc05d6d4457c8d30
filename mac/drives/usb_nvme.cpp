// The USB-NVMe portable drive: an NVMe drive with TCG security behind a bridge, on some models with
// a fingerprint reader.

#include "mac/drives/bridge.h"
#include "mac/drives/medium.h"
#include "mac/drives/nvme_pages.h"
#include "mac/drives/nvme_tunnel.h"
#include "mac/drives/usb_nvme_security.h"

namespace mac::drives {

namespace {

enum Opcode : std::uint8_t {
  kRead = 0x88,
  kWrite = 0x8A,
  kSecurityIn = 0xA2,
  kSecurityOut = 0xB5,
  kIdentify = 0xE6,
  kTunnelOut = 0xEA,
  kTunnelIn = 0xEB,
};
constexpr std::uint8_t kFirmwareCode = 0x5A, kZapheFirmwareCode = 0x4B;
constexpr Sense kUnknownBlock{5, 0x20}, kOutside{5, 0x21}, kUnreadable{3, 0x11},
    kLocked{7, 0x20, 2};

void Identify(const Drive& drive, const Bytes& block, const Transfer& data) {
  if (block[1] != 0x06 || block[2] != 0x00) throw kUnknownBlock;
  data.Give(block[3] == 0x01 ? IdentifyController(drive) : IdentifyNamespace(drive));
}

// The user's area, whichever is shown.
void Move(Drive& drive, const Bytes& block, const Transfer& data) {
  constexpr std::uint64_t kTransferUnit = 4096;  // of `mdts`, a power of two
  const bool write = block[0] == kWrite;
  const std::uint64_t first = Big(&block[2], 8), count = Big(&block[10], 4);
  const std::uint64_t length = count * drive.SectorSize(), longest = drive.Number("mdts");
  const tcg::Tables tables = TablesOf(drive);
  if (write ? tables.WriteLocked() : tables.ReadLocked()) throw kLocked;
  if (first > drive.Sectors() || count > drive.Sectors() - first) throw kOutside;
  if (longest && length > kTransferUnit << longest) throw Refused();
  if (length == 0) return;
  const std::uint64_t moved = write ? WriteSectors(drive, first, count, data.Take(length))
                                    : GiveSectors(drive, first, count, data);
  if (moved != count) throw write ? Sense{3, 0x0C} : kUnreadable;
}

// Byte 4 says the same in all phases, so it holds a command together.
void Tunnel(Drive& drive, const Bytes& block, const ScsiTask& task) {
  enum Phase : std::uint8_t { kSubmit = 0x80, kRun = 0x81, kComplete = 0x82 };
  constexpr int kDirections[] = {0, 2, 1};
  const std::uint8_t phase = block[2], way = block[4];
  const bool out = block[0] == kTunnelOut;
  if (block[1] != 0x5A) throw kUnknownBlock;
  if (way > 2) throw Refused();
  NvmeTunnel tunnel(drive);
  if (phase == kSubmit && out) return tunnel.Submit(Transfer(task).Take(64), way);
  if (phase == kComplete && !out) return Transfer(task).Give(tunnel.Completion(way));
  const int direction = kDirections[way];
  if (phase != kRun || out != (direction == 1)) throw Refused();
  tunnel.Run(StatedTransfer(task, direction, Big(&block[10], 4)), way, true);
}

void Security(Drive& drive, const Bytes& block, const ScsiTask& task) {
  const bool out = block[0] == kSecurityOut;
  RunSecurity(drive, block[1], static_cast<std::uint16_t>(Big(&block[2], 2)),
              StatedTransfer(task, out ? 1 : 2, Big(&block[6], 4)), out);
}

class UsbNvme : public Kind {
 public:
  Options Defaults(const Options& given) const override {
    const auto on = [&](const char* key) { return machine::Number(given, key) != 0; };
    return IdentityOf(on("zaphe") ? "zaphe" : on("fingerprint") ? "usb-nvme-finger" : "usb-nvme");
  }
  void Configure(Drive& drive, const Options& given, bool fresh) const override {
    ConfigureSecurity(drive, given, fresh);
  }
  void Describe(const Drive& drive, Value& report) const override {
    DescribeSecurity(drive, report);
  }
  bool Locked(const Drive& drive) const override { return TablesOf(drive).ReadLocked(); }
  bool ArrivesSecure(const Drive& drive) const override {
    return TablesOf(drive).ShowsSecureArea();
  }
  void Left(Drive& drive, bool powerLost) const override { SecurityLeft(drive, powerLost); }

  void Scsi(Drive& drive, ScsiTask& task) const override {
    if (BridgeBlock(drive, task, drive.Is("zaphe") ? kZapheFirmwareCode : kFirmwareCode)) return;
    Bytes block = task.cdb;
    block.resize(16);
    switch (block[0]) {
      case kIdentify:
        return Identify(drive, block, Transfer(task));
      case kRead:
      case kWrite:
        return Move(drive, block, Transfer(task));
      case kTunnelOut:
      case kTunnelIn:
        return Tunnel(drive, block, task);
      case kSecurityIn:
      case kSecurityOut:
        return Security(drive, block, task);
    }
    throw kUnknownBlock;
  }
};

const KindEntry kEntry("usb-nvme", std::make_unique<UsbNvme>());

}  // namespace

}  // namespace mac::drives
