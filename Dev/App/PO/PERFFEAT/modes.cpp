// A drive's mode: read from its settings, and set by changing those that differ.

#include <algorithm>
#include <array>
#include <mutex>

#include "Dev/App/PO/PERFFEAT/log.h"
#include "Dev/App/PO/PERFFEAT/perf_feat.h"
#include "Dev/BL/ACCELERATION/acceleration.h"
#include "Dev/BL/PROVLOGIC/manager.h"
#include "Dev/CPL/volumes.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"
#include "mac/clock.h"

namespace {

using PoModeState = POFeatMsg::PoModeState;

enum DeviceType : uint32_t { kPlain = 0, kLowPowerDrive = 1, kAcceleratedDrive = 2 };

// The attributes of a mode, as they travel. Those that a change leaves behind occur in answers to a
// set alone. The full power mode is on while the low power mode (LPM) is disabled.
enum FullPower : uint32_t {
  kUnknownPower = 0,
  kAlwaysFull = 1,
  kFullPowerOff = 2,
  kFullPowerOn = 3,
  kOtherFirmware = 4,
  kWasSwitchedOff = 5,
  kWasSwitchedOn = 6,
};
enum Acceleration : uint32_t {
  kNotAccelerated = 1,
  kAccelerationOff = 2,
  kAccelerationOn = 3,
  kEnableFailed = 4,
  kOnOtherDrive = 5,
  kWasEnabled = 6,
  kWasDisabled = 7,
};
enum OverProvisioning : uint32_t { kOPFailed = 1, kOPOff = 2, kOPOn = 3, kOPNoSpace = 4 };
enum BetterPerformance : uint32_t { kBetterOff = 2, kBetterOn = 3 };

std::string NameOf(uint32_t mode) {
  constexpr std::array<const char*, 6> kNames = {"Unknown",     "FullPerformance", "Standard",
                                                 "PowerSaving", "Custom",          "NoPowerMode"};
  return kNames[mode < kNames.size() ? mode : 0];
}

uint32_t FullPowerOf(uint32_t status) {
  switch (status) {
    case POFeatMsg::kLpmEnabled:
      return kFullPowerOff;
    case POFeatMsg::kLpmDisabled:
      return kFullPowerOn;
    case POFeatMsg::kLpmOtherFirmware:
      return kOtherFirmware;
    default:
      return kUnknownPower;
  }
}

uint32_t AccelerationOf(uint8_t diskIndex, const POFeatMsg::VARDEN_INFO& info) {
  if (info.state == AccelerationStatus::kUnsupported) return kNotAccelerated;
  if (info.state == AccelerationStatus::kOn) {
    return info.index == diskIndex ? kAccelerationOn : kOnOtherDrive;
  }
  if (info.errorCode == 5) return kWasDisabled;
  if (info.errorCode == 4) return kWasEnabled;
  return kAccelerationOff;
}

bool IsAccelerated(const PoModeState& state) { return state.devType == kAcceleratedDrive; }
bool HasLowPower(const PoModeState& state) { return state.attrFullPowerMode != kAlwaysFull; }

// By the settings that take part.
uint32_t TellCurrentPOMode(const PoModeState& state) {
  const bool isOPOff = state.attrOP == kOPOff || state.attrOP == kOPNoSpace;
  const bool isOPOn = state.attrOP == kOPOn;
  const auto name = [&](bool isSlow, bool isFast) {
    if (isSlow && isOPOff) return POPresMsg::kStandard;
    if (isSlow && isOPOn) return POPresMsg::kPowerSaving;
    return isFast && isOPOn ? POPresMsg::kFullPerformance : POPresMsg::kCustom;
  };
  if (IsAccelerated(state)) {
    return name(state.attrVarden == kAccelerationOff || state.attrVarden == kOnOtherDrive,
                state.attrVarden == kAccelerationOn);
  }
  if (!HasLowPower(state)) return POPresMsg::kNoPowerMode;
  return name(state.attrFullPowerMode == kFullPowerOff, state.attrFullPowerMode == kFullPowerOn);
}

// What a mode wants of each setting.
struct Wishes {
  POPresMsg::eWish fullPower, acceleration, overProvisioning;
};
Wishes WishesOf(const POPresMsg& request) {
  constexpr auto kOn = POPresMsg::kOn, kOff = POPresMsg::kOff;
  switch (request.mode) {
    case POPresMsg::kFullPerformance:
      return {kOn, kOn, kOn};
    case POPresMsg::kStandard:
      return {kOff, kOff, kOff};
    case POPresMsg::kPowerSaving:
      return {kOff, kOff, kOn};
    default:  // nothing, but for a custom mode
      return {request.attrFullPowerMode, request.attrVarden, request.attrOP};
  }
}

}  // namespace

PoModeState PERFFEAT::MakeMode(uint8_t diskIndex) {
  PoModeState state;
  const POFeatMsg scan = _ScanDiskInfo(diskIndex);
  state.devType = scan.lpmSupport ? kLowPowerDrive : kPlain;
  state.attrFullPowerMode = scan.lpmSupport ? FullPowerOf(scan.lpmStatus) : kAlwaysFull;
  state.attrBetterPerformance = scan.betterPerformanceOn ? kBetterOn : kBetterOff;

  const auto drive = Record(diskIndex);
  if (drive && drive->GetVardenSupported()) {
    state.devType = kAcceleratedDrive;
    state.vardenFailReason = _GetVARDENStatus().vardenInfo;
    state.attrVarden = AccelerationOf(diskIndex, state.vardenFailReason);
  } else if (drive) {
    state.attrVarden = kNotAccelerated;
  }

  uint32_t percentage = 0;
  if (!CalculateOP(diskIndex, percentage, state.opFailReason)) {
    state.attrOP = kOPFailed;
  } else if (percentage > 0) {
    state.attrOP = kOPOn;
  } else {
    state.attrOP = state.opFailReason == kNoFreeSpace ? kOPNoSpace : kOPOff;
  }
  state.attrMP = 1;  // takes no part
  state.poMode = TellCurrentPOMode(state);
  return state;
}

// For sets. While drives are looked for, what the server says of them isn't known: a drive would
// seem to have no acceleration, and the user's wish would come to nothing. A scan may last as long
// as a server is silent, and all other commands wait meanwhile: so none, and logged, after 10 s.
std::optional<PoModeState> PERFFEAT::MakeSettledMode(uint8_t diskIndex) {
  using namespace std::chrono_literals;
  IMutex& scan = *host_->GetScanLock();
  const mac::Deadline patience(10s, 2s);
  while (!scan.try_lock()) {
    if (patience.Left().count() == 0) {
      TP_LOG(kModule, Failure, "Drives are still looked for");
      return std::nullopt;
    }
    mac::Sleep(20ms);
  }
  const std::lock_guard<IMutex> noScan(scan, std::adopt_lock);
  return MakeMode(diskIndex);
}

POFeatMsg PERFFEAT::_Handle_GetPOState(uint8_t diskIndex) {
  POFeatMsg answer(POFeatMsg::kMode, diskIndex);
  answer.poModeState = MakeMode(diskIndex);
  UpdateDriveAndVolumeLockedStatus(diskIndex, answer);
  TP_LOG(kModule, Info, "Get Performance Optimization mode: " << NameOf(answer.poModeState.poMode));
  return answer;
}

// Each step runs whatever has become of the one before, and leaves its reason.
PoModeState PERFFEAT::_SetPOModeState(uint8_t diskIndex, const POPresMsg& request,
                                      PoModeState state, bool& mustWait) {
  const Wishes wishes = WishesOf(request);
  const bool hasLowPower = HasLowPower(state), isAccelerated = IsAccelerated(state);

  state.mpFailReason = SetMaxPower(diskIndex, POPresMsg::kUnchanged).errType;
  if (hasLowPower) SetFullPower(diskIndex, wishes.fullPower, state);
  if (hasLowPower || isAccelerated) {
    SetOverProvisioning(diskIndex, wishes.overProvisioning, state);
  } else {
    SetBetterPerformance(diskIndex, request.attrBetterPerformance, state);
  }

  // A drive that has both is set by its low power mode.
  const auto wish = hasLowPower || !isAccelerated ? POPresMsg::eWish{} : wishes.acceleration;
  const bool isOn = state.attrVarden == kAccelerationOn || state.attrVarden == kEnableFailed;
  if (request.forceDisableVarden == 1 || (wish == POPresMsg::kOff && isOn)) {
    state.vardenFailReason = _DisableVARDEN().vardenInfo;
    if (state.vardenFailReason.state == AccelerationStatus::kOff) state.attrVarden = kWasDisabled;
  } else if (wish == POPresMsg::kOn && state.attrVarden == kAccelerationOff) {
    mustWait = true;
    return state;
  }
  state.poMode = TellCurrentPOMode(state);
  TP_LOG(kModule, Info, "Set Performance Optimization mode: " << NameOf(state.poMode));
  return state;
}

void PERFFEAT::SetFullPower(uint8_t diskIndex, POPresMsg::eWish wish, PoModeState& state) const {
  const bool turnOn = wish == POPresMsg::kOn && state.attrFullPowerMode == kFullPowerOff;
  const bool turnOff = wish == POPresMsg::kOff && state.attrFullPowerMode == kFullPowerOn;
  if (!turnOn && !turnOff) return;
  state.fpmFailReason = (turnOn ? _DisableLPM(diskIndex) : _EnableLPM(diskIndex)).errType;
  if (state.fpmFailReason != POFeatMsg::kNone) return;
  state.attrFullPowerMode = turnOn ? kWasSwitchedOn : kWasSwitchedOff;
}

void PERFFEAT::SetOverProvisioning(uint8_t diskIndex, POPresMsg::eWish wish,
                                   PoModeState& state) const {
  const bool set = wish == POPresMsg::kOn && state.attrOP == kOPOff;
  const bool clear = wish == POPresMsg::kOff && state.attrOP == kOPOn;
  if (!set && !clear) return;
  state.opFailReason = set ? OPSet(diskIndex) : OPClear(diskIndex);
  if (state.opFailReason == PROVLOGIC_OK) state.attrOP = set ? kOPOn : kOPOff;
}

void PERFFEAT::SetBetterPerformance(uint8_t diskIndex, POPresMsg::eWish wish,
                                    PoModeState& state) const {
  const bool enable = wish == POPresMsg::kOn && state.attrBetterPerformance == kBetterOff;
  const bool disable = wish == POPresMsg::kOff && state.attrBetterPerformance == kBetterOn;
  if (!enable && !disable) return;
  state.betterPerfFailReason = _EnableDisableRIRABetterPerformance(diskIndex, enable).errType;
  if (state.betterPerfFailReason == POFeatMsg::kNone) {
    state.attrBetterPerformance = enable ? kBetterOn : kBetterOff;
  }
}

// The last step of a set that had to wait.
PoModeState PERFFEAT::Completed(const WaitingSet& set) const {
  PoModeState state = set.state;
  state.vardenFailReason = _EnableVARDEN(set.diskIndex).vardenInfo;
  state.attrVarden =
      state.vardenFailReason.state == AccelerationStatus::kOn ? kWasEnabled : kEnableFailed;
  state.poMode = POPresMsg::kCustom;
  return state;
}

void PERFFEAT::UpdateDriveAndVolumeLockedStatus(uint8_t diskIndex, POFeatMsg& answer) const {
  const auto drive = Record(diskIndex);
  if (!drive) return;
  answer.isDriveLocked =
      drive->IsTCGLocked() || drive->GetRiraMode() == ISIL_PortableSSD::eMode_Locked;
  const auto isLocked = [](const IDIComm::VOLUME_INFO& volume) {
    return volume.encryptionState == CPLVOL_LOCKED;
  };
  size_t all = 0, locked = 0;
  for (const auto& volume : drive->GetVolumeInfoList()) {
    // A container's volumes count in its place.
    const auto& inside = volume.containedVolumes;
    all += inside.empty() ? 1 : inside.size();
    locked +=
        inside.empty() ? isLocked(volume) : std::count_if(inside.begin(), inside.end(), isLocked);
  }
  answer.isAnyOneVolumeLocked = locked > 0;
  answer.isAllVolumesLocked = all > 0 && locked == all;
}
