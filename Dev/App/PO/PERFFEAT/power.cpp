// Low power mode (LPM), and how much power a drive may draw. Both are the performance logic's work.

#include "Dev/App/PO/PERFFEAT/log.h"
#include "Dev/App/PO/PERFFEAT/perf_feat.h"
#include "Dev/BL/MODELRULES/model_rules.h"

// Puts one question to one drive. `failure` is what the log says of a refusal.
POFeatMsg::eError PERFFEAT::AskDrive(const char* function, uint8_t diskIndex, const char* failure,
                                     unsigned code,
                                     const std::function<bool(IPERFLOGIC&)>& ask) const {
  const auto fail = [&](const char* what, unsigned number, POFeatMsg::eError error) {
    TP_LOG_AS(function, kModule, Failure,
              what << " [" << unsigned{diskIndex} << "], Error code:" << GetTalErrorCode(number));
    return error;
  };
  if (!perfLogic_) return POFeatMsg::kFailed;
  if (diskIndex >= host_->GetDIM()->GetDiskCount()) {
    return fail("Invalid device index", 102, POFeatMsg::kNoDisk);
  }
  perfLogic_->SetDiskIndex(diskIndex);
  perfLogic_->SetZOR(host_->GetZORManager(), host_->GetDevIndexList());
  return ask(*perfLogic_) ? POFeatMsg::kNone : fail(failure, code, POFeatMsg::kFailed);
}

POFeatMsg PERFFEAT::_EnableLPM(uint8_t diskIndex) const {
  TP_LOG(kModule, Info, "LPM enable requested [DISK " << unsigned{diskIndex} << "]");
  POFeatMsg answer(POFeatMsg::kLowPowerEnabled, diskIndex);
  answer.errType = AskDrive(__func__, diskIndex, "Failed to Enable LPM disk info", 103,
                            [](IPERFLOGIC& logic) { return logic.DoEnableLPM(); });
  if (answer.errType == POFeatMsg::kNone) TP_LOG(kModule, Info, "Success to enable LPM");
  return answer;
}

POFeatMsg PERFFEAT::_DisableLPM(uint8_t diskIndex) const {
  TP_LOG(kModule, Info, "LPM disable requested [DISK " << unsigned{diskIndex} << "]");
  POFeatMsg answer(POFeatMsg::kLowPowerDisabled, diskIndex);
  answer.errType = AskDrive(__func__, diskIndex, "Failed to Disable LPM disk info", 104,
                            [](IPERFLOGIC& logic) { return logic.DoDisableLPM(); });
  if (answer.errType == POFeatMsg::kNone) TP_LOG(kModule, Info, "Success to disable LPM");
  return answer;
}

bool PERFFEAT::_IsLPMEnabled(uint8_t diskIndex, bool& enabled) const {
  return AskDrive(__func__, diskIndex, "Failed to check LPM status disk info", 108,
                  [&](IPERFLOGIC& logic) { return logic.IsLPMEnabled(enabled); }) ==
         POFeatMsg::kNone;
}

// What the model rules say; 1, the drive doesn't have it, when they can't be asked.
int PERFFEAT::_IsSupportedTalCmdForLPM(uint8_t diskIndex) const {
  const auto fail = [](const char* what, unsigned code) {
    TP_LOG_AS("_IsSupportedTalCmdForLPM", kModule, Failure,
              what << ", Error code:" << GetTalErrorCode(code));
    return 1;
  };
  const LoadedLibrary library("MODELRULES");
  if (!library) return fail("Failed to load MC", 105);
  const auto create = library.Find<CreateModelRulesFunction>("CreateNew_ModelRule");
  if (create == nullptr) return fail("Failed to load MC", 107);
  const Owned<IMODELRULES> rules(create());
  const auto drive = Record(diskIndex);
  if (!rules || !drive) return fail("Failed to get MC object", 106);
  return rules->GetFPMSupportedMap(drive->GetModelName(), drive->GetFWRevision());
}

void PERFFEAT::ReadLowPowerMode(uint8_t diskIndex, POFeatMsg& answer) const {
  enum Rule { kHasIt = 0, kNotWithThisFirmware = 2 };
  const int rule = _IsSupportedTalCmdForLPM(diskIndex);
  answer.lpmSupport = rule == kHasIt || rule == kNotWithThisFirmware;
  if (rule == kNotWithThisFirmware) answer.lpmStatus = POFeatMsg::kLpmOtherFirmware;
  bool enabled = false;
  if (rule == kHasIt && _IsLPMEnabled(diskIndex, enabled)) {
    answer.lpmStatus = enabled ? POFeatMsg::kLpmEnabled : POFeatMsg::kLpmDisabled;
  }
}

// States travel in messages, levels to the drive.
POFeatMsg PERFFEAT::GetMaxPower(uint8_t diskIndex) const {
  TP_LOG(kModule, Info, "Get Max Power [DISK " << unsigned{diskIndex} << "]");
  POFeatMsg answer(POFeatMsg::kMaxPower, diskIndex);
  uint8_t level = 255;
  answer.errType = AskDrive(__func__, diskIndex, "Failed to get Max Power disk info", 117,
                            [&](IPERFLOGIC& logic) { return logic.GetMaxPower(level); });
  if (answer.errType != POFeatMsg::kNone) return answer;
  TP_LOG(kModule, Info, "Success to get Max Power");
  if (level < 3) answer.poModeState.attrMP = POPresMsg::kLevel0 + level;
  return answer;
}

POFeatMsg PERFFEAT::SetMaxPower(uint8_t diskIndex, POPresMsg::eMaxPowerState state) const {
  POFeatMsg answer(POFeatMsg::kModeSet, diskIndex);
  answer.errType = POFeatMsg::kNone;
  if (state == 0 || state == POPresMsg::kUnchanged) return answer;
  TP_LOG(kModule, Info, "Set Max Power [DISK " << unsigned{diskIndex} << "]");
  answer.errType = AskDrive(
      __func__, diskIndex, "Failed to set Max Power disk info", 118, [&](IPERFLOGIC& logic) {
        const bool isLevel = state >= POPresMsg::kLevel0 && state <= POPresMsg::kLevel2;
        return isLevel && logic.SetMaxPower(static_cast<uint8_t>(state - POPresMsg::kLevel0));
      });
  if (answer.errType == POFeatMsg::kNone) TP_LOG(kModule, Info, "Success to set Max Power");
  return answer;
}
