/*
 * Unwraps an ATA command from a 16-byte SCSI block, runs it and packs the registers that come back
 * into sense data. A block that is too short, or whose protocol or direction does not fit, is
 * refused before the drive sees the command.
 */
#include "mac/drives/ata_pass_through.h"

namespace mac::drives {
namespace {

constexpr std::size_t kPassThrough = 16;

// LBA bytes travel as bits 31-24, 7-0, 39-32, 15-8, 47-40, 23-16.
constexpr int kLbaShifts[] = {24, 0, 32, 8, 40, 16};

AtaCommand Unpack(const std::vector<std::uint8_t>& block) {
  AtaCommand command;
  command.ext = block[1] & 1;
  // The high byte, at the lower address, counts only for an extended command.
  const auto pair = [&](std::size_t at) {
    return static_cast<std::uint16_t>((command.ext ? block[at] << 8 : 0) | block[at + 1]);
  };
  command.features = pair(3);
  command.count = pair(5);
  // A 28-bit command uses only every second byte: i = 1, 3, 5 reads block bytes 8, 10, 12 into
  // bits 7-0, 15-8, 23-16.
  for (int i = command.ext ? 0 : 1; i < 6; i += command.ext ? 1 : 2) {
    command.lba |= std::uint64_t{block[7 + i]} << kLbaShifts[i];
  }
  command.device = block[13];
  command.command = block[14];
  return command;
}

// 0 none, 1 to the drive, 2 from it.
int DirectionOf(const std::vector<std::uint8_t>& block) {
  switch (block[1] >> 1 & 0x0F) {
    case 3:
      return 0;
    case 4:
      return 2;
    case 5:
      return 1;
    case 6:
      // Protocol 6 is DMA, which names no direction itself; bit 3 of byte 2 does.
      return block[2] & 0x08 ? 2 : 1;
  }
  throw Refused();
}

// The registers as sense data. The key says "recovered" even when the command failed.
Bytes RegisterSense(const AtaCommand& command) {
  Bytes sense = {0x72, 0x01, 0x00, 0x1D, 0, 0, 0, 0x0E, 0x09, 0x0C, command.ext, command.error};
  sense.resize(22);
  PutBig(&sense[12], 2, command.count);
  for (int i = 0; i < 6; ++i)
    sense[14 + i] = static_cast<std::uint8_t>(command.lba >> kLbaShifts[i]);
  sense[20] = command.device;
  sense[21] = command.status;
  return sense;
}

}  // namespace

void PassThrough(Drive& drive, ScsiTask& task, OwnCommands own) {
  if (task.cdb.size() < kPassThrough) throw Refused();
  const int direction = DirectionOf(task.cdb);
  if (task.direction && direction && task.direction != direction) throw Refused();
  AtaCommand command = Unpack(task.cdb);
  // A task without a data direction gets an empty transfer, even when the block announces data.
  RunAta(drive, command, Transfer(task.direction ? direction : 0, task.data, task.length), own);
  task.status = 2;
  task.sense = RegisterSense(command);
}

}  // namespace mac::drives
