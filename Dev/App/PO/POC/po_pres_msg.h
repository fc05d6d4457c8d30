// A command to the performance optimisation. The home dashboard and the service send some, too.

#pragma once

#include <cstdint>
#include <string>

struct POPresMsg {
  enum eCommand : uint32_t {
    kScan = 3,
    kAccelerationStatus = 7,
    kEnableAcceleration = 8,
    kDisableAcceleration = 9,
    kDisableForUpdate = 11,  // the service's, which waits for the answer
    kEnableLowPower = 12,
    kDisableLowPower = 13,
    kGetMode = 14,
    kSetMode = 15,
    kTellDashboard = 16,
    kGoOn = 17,  // the service's: an update that a set had asked for is over
    kTellDriveManagement = 18,
    kAreVolumesInUse = 19,
    kGetMaxPower = 20,
  };

  enum eMode : uint32_t { kFullPerformance = 1, kStandard, kPowerSaving, kCustom, kNoPowerMode };

  // What is wished for a setting; any other number leaves it alone.
  enum eWish : uint32_t { kOn = 1, kOff = 2 };

  enum eMaxPowerState : int32_t { kUnchanged = 1, kLevel0 = 2, kLevel1 = 3, kLevel2 = 4 };

  eCommand cmdType{};
  uint8_t diskIndex = 255;
  bool isMiniMode = false;  // of the dashboard, which gets it back

  // The rest belongs to `kSetMode`, and all but the first and the last to the mode `kCustom`.
  eMode mode{};
  eWish attrFullPowerMode{};  // the opposite of low power
  eWish attrBetterPerformance{};
  eWish attrVarden{};
  eWish attrOP{};
  uint32_t forceDisableVarden = 0;  // 1: whatever else is wished
  eMaxPowerState maxPowerState{};

  bool Parse(const std::string& json);  // false: the text is no command

  // A command that changes a drive must name it with a number from 0 to 254. For others an index is
  // cut to its lowest byte, and 0 when it is missing.
  bool LacksDrive() const;
};
