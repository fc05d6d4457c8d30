// SMART by command: the sectors of an ATA drive, its self-tests and its automatic data collection.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/ZOR/ZORCommands/ata_command.h"
#include "Dev/ZOR/ZORCommon/ata_drive_data.h"

class ATASmartDevice : public IATASmartDevice, private ATACommandBase {
 public:
  explicit ATASmartDevice(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  void Release() override { delete this; }

  // A drive that reports an error but delivers a sector has answered.
  void GetSmartData(ATA_SMART_READ_DATA_SEC& data, ATA_SMART_THRESHOLD_SEC& thresholds) override;

 private:
  void _DoSmartAttrDevice(std::vector<uint8_t>& sector);
  void _DoSmartThresDevice(std::vector<uint8_t>& sector);
  void ReadSector(const char* command, uint8_t features, std::vector<uint8_t>& sector);
};

// Self-tests that run while the drive goes on serving. All operations throw `ZORCommandsLExcept`.
class ATASmartExeOffLineDevice : private ATACommandBase {
 public:
  explicit ATASmartExeOffLineDevice(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it

  void SmartExeOffLine(bool shortTest);  // else the extended one
  void AbortOffLineSelfTest();

 private:
  void _DoSmartExeOffLine(bool shortTest);
  void _DoAbortExeOffLine();
};

// Switches the automatic off-line data collection off. Throws `ZORCommandsLExcept`.
class ATASmartDisableOffLine : private ATACommandBase {
 public:
  explicit ATASmartDisableOffLine(IAtaXfer* transfer)
      : ATACommandBase(transfer) {}  // takes it over

  void SmartDisableOffLine() { _DoSmartDisableOffLine(); }

 private:
  void _DoSmartDisableOffLine();
};
