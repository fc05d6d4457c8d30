// The maker's own commands of a SATA drive: a mode in which it takes more of them, which is opened
// and closed by keys, and the registers of its controller. All operations throw
// `ZORCommandsLExcept`.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/ZOR/ZORCommands/ata_command.h"

class ATAVuEnableDevice : private ATACommandBase {
 public:
  static constexpr size_t kSteps = 3;       // keys of a byte each
  static constexpr size_t kSectorKey = 16;  // bytes, in the data of the last step

  explicit ATAVuEnableDevice(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  // Ends at the first step that the drive refuses.
  void EnableVU(const std::vector<uint8_t>& stepKeys, const std::vector<uint8_t>& sectorKey);

 private:
  void _Do1stVUE(uint8_t key);
  void _Do2ndVUE(uint8_t key);
  void _Do3rdVUE(uint8_t key, const std::vector<uint8_t>& sectorKey);
};

class ATAVuDisableDevice : private ATACommandBase {
 public:
  explicit ATAVuDisableDevice(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  void DisableVU(uint8_t key) { _DoDisableVUE(key); }

 private:
  void _DoDisableVUE(uint8_t key);
};

// One 32-bit register. Addresses and values have 32 bits; what is above them isn't sent.
class ATADevSFRRead : private ATACommandBase {
 public:
  explicit ATADevSFRRead(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  void SetTCMAddr(unsigned long long address) { address_ = address; }
  void ReadSFRegister(unsigned long long& value);  // on failure `value` stays as it was

 private:
  void _DoSFRReadDevice(std::vector<uint8_t>& sector);
  static void _Parse(unsigned long long& value, const std::vector<uint8_t>& sector);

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
