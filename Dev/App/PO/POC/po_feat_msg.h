// An answer of the performance optimisation.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/App/FeatCommon/json_record.h"

struct POFeatMsg {
  enum eAnswer : uint32_t {
    kRefusal = 0,
    kScan = 3,
    kAccelerationChanged = 6,
    kAccelerationStatus = 7,
    kLowPowerEnabled = 8,
    kLowPowerDisabled = 9,
    kMode = 11,
    kModeSet = 12,
    kVolumesInUse = 13,
    kMaxPower = 14,
  };

  enum eError : uint32_t {
    kNone = 0,
    kNothingDone = 1,
    kFailed = 2,
    kNoSupportedVolume = 4,
    kDynamicDisk = 5,
    kNoVolume = 6,
    kNoDisk = 8,
    kScanFailed = 12,
  };

  // The low power mode (LPM); 0: the drive doesn't say. Users know its opposite, the full power
  // mode (FPM), which is off while this one is enabled.
  enum eLpmStatus : uint32_t { kLpmEnabled = 8, kLpmDisabled = 9, kLpmOtherFirmware = 10 };

  // The drive acceleration.
  struct VARDEN_INFO {
    uint32_t state = 0;  // AccelerationStatus::eState, and what the changes add
    uint32_t index = 0;  // of the drive for which it is on
    std::string serialNo, description;
    uint32_t errorCode = 0;

    static constexpr auto kKeys = JsonKeys(JsonKey{"VARDEN_RES_VAL", &VARDEN_INFO::state},
                                           JsonKey{"VARDEN_RES_INDEX", &VARDEN_INFO::index},
                                           JsonKey{"VARDEN_RES_SN", &VARDEN_INFO::serialNo},
                                           JsonKey{"VARDEN_RES_DESC", &VARDEN_INFO::description},
                                           JsonKey{"VARDEN_ECODE", &VARDEN_INFO::errorCode});
  };

  // How a drive works. Each setting has an attribute, and the reason why it couldn't be changed.
  struct PoModeState {
    uint32_t poMode = 0;  // POPresMsg::eMode
    uint32_t devType = 0;
    uint32_t attrFullPowerMode = 0, fpmFailReason = 0;
    uint32_t attrVarden = 0;
    VARDEN_INFO vardenFailReason;
    uint32_t attrBetterPerformance = 0, betterPerfFailReason = 0;
    uint32_t attrOP = 0;
    int32_t opFailReason = 0;
    uint32_t attrMP = 0, mpFailReason = 0;

    static constexpr auto kKeys =
        JsonKeys(JsonKey{"poMode", &PoModeState::poMode}, JsonKey{"devType", &PoModeState::devType},
                 JsonKey{"attr_FullPowerMode", &PoModeState::attrFullPowerMode},
                 JsonKey{"fpm_failReason", &PoModeState::fpmFailReason},
                 JsonKey{"attr_varden", &PoModeState::attrVarden},
                 JsonKey{"varden_failReason", &PoModeState::vardenFailReason},
                 JsonKey{"attr_betterPerformance", &PoModeState::attrBetterPerformance},
                 JsonKey{"betterPerf_FailReason", &PoModeState::betterPerfFailReason},
                 JsonKey{"attr_OP", &PoModeState::attrOP},
                 JsonKey{"op_failReason", &PoModeState::opFailReason},
                 JsonKey{"attr_MP", &PoModeState::attrMP},
                 JsonKey{"mp_failReason", &PoModeState::mpFailReason});
  };

  explicit POFeatMsg(eAnswer type = kRefusal, uint8_t disk = 255)
      : respType(type), diskIndex(disk) {}

  eAnswer respType;
  eError errType = kNothingDone;
  uint8_t progress = 0;
  uint8_t diskIndex;
  std::string lastPerfTime;
  std::vector<std::wstring> nonNtfsVolList;  // volumes without a supported file system
  VARDEN_INFO vardenInfo;
  bool betterPerformanceOn = false;  // not in the text
  bool lpmSupport = false;
  uint32_t lpmStatus = 0;
  PoModeState poModeState;
  bool isDriveLocked = false, isAnyOneVolumeLocked = false, isAllVolumesLocked = false;
  bool isVolumesInUse = false;

  // The members that belong to the kind of answer.
  std::string ToStr() const;
};
