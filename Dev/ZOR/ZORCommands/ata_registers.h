// One 32-bit register of a SATA drive's controller, by the maker's own command. Addresses and
// values have 32 bits; what is above them isn't sent. All operations throw `ZORCommandsLExcept`.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/ZOR/ZORCommands/ata_command.h"

class ATADevSFRRead : private ATACommandBase {
 public:
  explicit ATADevSFRRead(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  void SetTCMAddr(unsigned long long address) { address_ = address; }
  void ReadSFRegister(unsigned long long& value);  // on failure `value` stays as it was

 private:
  void _DoSFRReadDevice(std::vector<uint8_t>& sector);

  uint64_t address_ = 0;
};

class ATADevSFRWrite : private ATACommandBase {
 public:
  explicit ATADevSFRWrite(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  void SetBufAddr(unsigned long long address, unsigned long long value) {
    address_ = address;
    value_ = value;
  }
  void WriteSFRegister() { _DoSFRWriteDevice(); }

 private:
  void _DoSFRWriteDevice();

  uint64_t address_ = 0;
  uint64_t value_ = 0;
};
