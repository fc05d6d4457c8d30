// Opens and closes the maker's own commands of a SATA drive. Each command carries a key.

#pragma once

#include <vector>

#include "Dev/ZOR/ZORCommands/ata_command.h"

class ATAVuEnableDevice : private ATACommandBase {
 public:
  static constexpr size_t kSteps = 3;       // keys of a byte each
  static constexpr size_t kSectorKey = 16;  // bytes, in the data of the last step

  explicit ATAVuEnableDevice(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  // Ends at the first step that the drive refuses, with a `ZORCommandsLExcept`.
  void EnableVU(const std::vector<uint8_t>& stepKeys, const std::vector<uint8_t>& sectorKey);

 private:
  void _Do1stVUE(uint8_t key);
  void _Do2ndVUE(uint8_t key);
  void _Do3rdVUE(uint8_t key, const std::vector<uint8_t>& sectorKey);
};

class ATAVuDisableDevice : private ATACommandBase {
 public:
  explicit ATAVuDisableDevice(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  void DisableVU(uint8_t key) { _DoDisableVUE(key); }  // throws `ZORCommandsLExcept`

 private:
  void _DoDisableVUE(uint8_t key);
};
