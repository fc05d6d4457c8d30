// Puts an ATA drive into standby at once.

#pragma once

#include "Dev/ZOR/ZORCommands/ata_command.h"

class ATAStandByImmediateDevice : private ATACommandBase {
 public:
  explicit ATAStandByImmediateDevice(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it

  void StandByImm() { _DoStandByImm(); }  // throws `ZORCommandsLExcept`

 private:
  void _DoStandByImm() { _CheckFisAndThrow(SendNonData(__func__, TaskFile(0xE0))); }
};
