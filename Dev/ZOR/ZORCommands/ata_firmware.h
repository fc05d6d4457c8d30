// New firmware for an ATA drive, block by block.

#pragma once

#include "Dev/ZOR/ZORCommands/ata_command.h"

class ATAFwUpdateDevice : private ATACommandBase {
 public:
  static constexpr unsigned kBlock = 512;         // bytes
  static constexpr unsigned kMostBlocks = 65536;  // the command has no room for higher numbers

  explicit ATAFwUpdateDevice(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  // Sends one block. Blocks go out in order, from number 0 on; with the last one the drive takes
  // the firmware into use. Throws `ZORCommandsLExcept`.
  void UpdateFW(const unsigned char* block, unsigned blockNumber);

 private:
  void _DoFWUpdateDevice(const unsigned char* block, unsigned blockNumber);
};
