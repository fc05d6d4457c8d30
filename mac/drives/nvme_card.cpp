// The NVMe SD card in a USB reader. The reader tunnels NVMe commands; it has nothing else to say
// than who it is.

#include "mac/drives/bridge.h"
#include "mac/drives/nvme_tunnel.h"

namespace mac::drives {

namespace {

enum Opcode : std::uint8_t { kIn = 0xE4, kOut = 0xE5 };
enum Phase : std::uint8_t { kSubmit = 0xF7, kRun = 0xF8, kComplete = 0xF9 };

// Bytes 1 and 2 are the low half of the length, 4 and 5 the high half.
std::uint64_t LengthOf(const Bytes& block) {
  return Little(&block[1], 2) | Little(&block[4], 2) << 16;
}

int DirectionOf(const Bytes& block) {
  switch (block[6]) {
    case 0x00:
      return 0;
    case 0x01:
      return 2;
    case 0x02:
      return 1;
  }
  throw Refused();
}

class NvmeCard : public Kind {
 public:
  Options Defaults(const Options&) const override { return IdentityOf("sd-express"); }

  void Scsi(Drive& drive, ScsiTask& task) const override {
    if (Inquiry(drive, task)) return;
    Bytes block = task.cdb;
    block.resize(16);
    NvmeTunnel tunnel(drive);
    const bool in = block[0] == kIn;
    if (!in && block[0] != kOut) throw Sense{5, 0x20};
    if (!in && block[3] == kSubmit) {
      tunnel.Submit(Transfer(task).Take(64), 0, block[4] == 0);
    } else if (block[3] == kRun) {
      const int direction = DirectionOf(block);
      if (in != (direction == 2)) throw Refused();
      tunnel.Run(StatedTransfer(task, direction, LengthOf(block)));
    } else if (in && block[3] == kComplete) {
      Transfer(task).Give(tunnel.Completion());
    } else {
      throw Sense{5, 0x20};
    }
  }
};

const KindEntry kEntry("nvme-card", std::make_unique<NvmeCard>());

}  // namespace

}  // namespace mac::drives
