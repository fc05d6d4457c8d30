#include "Dev/ZOR/ZORCommands/ata_dma.h"

#include "Dev/Foun/logger.h"

namespace {

struct Reach {
  AtaInput_H2D::Size size;
  uint64_t sectors, atOnce;
};
constexpr Reach kShort{AtaInput_H2D::SHORT_COMMAND, 1ull << 28, ATADevDMARead::kMostSectors};
constexpr Reach kExtended{AtaInput_H2D::EXTENDED_COMMAND, 1ull << 48, 65536};

// The largest count of each size is sent as 0.
AtaInput_H2D SectorCommand(const char* operation, uint8_t command, const Reach& reach,
                           uint64_t first, uint64_t count) {
  if (count == 0 || count > reach.atOnce || first > reach.sectors - count) {
    TP_LOG_AS(operation, L"ZORCommands", Failure,
              L"No command for " << count << L" sectors from " << first);
    throw ZORCommandsLExcept(SILC_NOT_SENT, 0, nullptr);
  }
  const auto byte = [](uint64_t value, int shift) { return static_cast<uint8_t>(value >> shift); };
  AtaInput_H2D in;
  in.size = reach.size;
  in.count = byte(count, 0);
  in.lbaLow = byte(first, 0);
  in.lbaMid = byte(first, 8);
  in.lbaHigh = byte(first, 16);
  in.device = 0x40;
  in.command = command;
  if (reach.size == AtaInput_H2D::SHORT_COMMAND) {
    in.device |= byte(first, 24);
  } else {
    in.countExt = byte(count, 8);
    in.lbaLowExt = byte(first, 24);
    in.lbaMidExt = byte(first, 32);
    in.lbaHighExt = byte(first, 40);
  }
  return in;
}

// Runs a command. Transfers have one result for all that keeps a drive from answering: the last
// error tells more.
template <class Command>
void Run(Command command) try {
  command();
} catch (ZORCommandsLExcept& e) {
  if (e.code == ENODEV) e.kind = SILC_OPEN_FAILED;
  if (e.code == EAGAIN) e.kind = SILC_BUSY;
  throw;
}

}  // namespace

void ATADevDMARead::ExecRead(unsigned long long first, unsigned long long count,
                             unsigned long long size) {
  const AtaInput_H2D in = SectorCommand(__func__, 0xC8, kShort, first, count);
  data_.resize(count * size);
  Run([&] { _CheckFisAndThrow(SendDmaIn("ExecRead", in, data_)); });
}

void ATADevDMARead::ExecReadExt(unsigned long long first, unsigned long long count,
                                unsigned long long size) {
  const AtaInput_H2D in = SectorCommand(__func__, 0x25, kExtended, first, count);
  data_.resize(count * size);
  Run([&] { _CheckFisAndThrow(SendDmaIn("ExecReadExt", in, data_)); });
}

void ATADevDMAwrite::ExecWrite(unsigned long long first, unsigned long long count,
                               unsigned long long size) {
  const AtaInput_H2D in = SectorCommand(__func__, 0xCA, kShort, first, count);
  Run([&] { CheckConfirmed(SendDmaOut("ExecWrite", in, std::vector<uint8_t>(count * size))); });
}

void ATADevDMAwrite::ExecWriteExt(unsigned long long first, unsigned long long count,
                                  unsigned long long size) {
  const AtaInput_H2D in = SectorCommand(__func__, 0x35, kExtended, first, count);
  Run([&] { CheckConfirmed(SendDmaOut("ExecWriteExt", in, std::vector<uint8_t>(count * size))); });
}
