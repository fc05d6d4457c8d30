#include <mutex>

#include "Dev/App/PO/PERFFEAT/log.h"
#include "Dev/App/PO/PERFFEAT/perf_feat.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/json.h"

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<PERFFEAT>(out, kModule, L"std::exception [");
}

namespace {

// A command that is answered with what one operation gives for its drive.
template <class Operation>
auto ForDrive(Operation operation) {
  return [operation](PERFFEAT& feature, const POPresMsg& command) -> FeatureAnswer {
    return std::invoke(operation, feature, command.diskIndex).ToStr();
  };
}

// The same without a drive.
template <class Operation>
auto ForAll(Operation operation) {
  return [operation](PERFFEAT& feature, const POPresMsg&) -> FeatureAnswer {
    return std::invoke(operation, feature).ToStr();
  };
}

}  // namespace

PERFFEAT::PERFFEAT()
    : Feature(kModule,
              {{POPresMsg::kScan, ForDrive(&PERFFEAT::_ScanDiskInfo)},
               {POPresMsg::kAccelerationStatus, ForAll(&PERFFEAT::_GetVARDENStatus)},
               {POPresMsg::kEnableAcceleration, &PERFFEAT::SwitchAcceleration},
               {POPresMsg::kDisableAcceleration, &PERFFEAT::SwitchAcceleration},
               {POPresMsg::kDisableForUpdate, &PERFFEAT::DisableForUpdate},
               {POPresMsg::kEnableLowPower, ForDrive(&PERFFEAT::_EnableLPM)},
               {POPresMsg::kDisableLowPower, ForDrive(&PERFFEAT::_DisableLPM)},
               {POPresMsg::kGetMode, ForDrive(&PERFFEAT::_Handle_GetPOState)},
               {POPresMsg::kSetMode, &PERFFEAT::SetMode},
               {POPresMsg::kTellDashboard, &PERFFEAT::TellDashboard},
               {POPresMsg::kGoOn, &PERFFEAT::GoOn},
               {POPresMsg::kTellDriveManagement, &PERFFEAT::TellDriveManagement},
               {POPresMsg::kAreVolumesInUse, ForDrive(&PERFFEAT::_CheckRIRAVolumesAreInUse)},
               {POPresMsg::kGetMaxPower, ForDrive(&PERFFEAT::GetMaxPower)}},
              "Failed to parse the message, Error code:" + GetTalErrorCode(101)),
      perfLogic_(LoadObject<CreatePerfLogicFunction>("PERFLOGIC", "GetNewPERFLOGIC")) {
  if (!perfLogic_) {
    TP_LOG(kModule, Failure, "Failed to load library, Error code:" << GetTalErrorCode(100));
  }
  lastPerformedDates_._ReadLastPerformedDate();
}

// This module may be replaced while sets wait for the service, and the next object doesn't know
// them. So they go on here, without looking for a newer acceleration.
PERFFEAT::~PERFFEAT() {
  for (size_t left = waiting_.size(); left > 0; --left) ProcessCmd(R"({"PO_CMD_TYPE":17})");
}

void PERFFEAT::InjectHOSTOPSObjToBL() {
  if (perfLogic_) perfLogic_->SetCPL(host_->GetCPLManager());
}

int PERFFEAT::Process(POPresMsg& command) {
  if (command.LacksDrive()) return Refuse(&command);
  if (command.cmdType == POPresMsg::kGoOn) {
    if (waiting_.empty()) return 1;
    // Whatever becomes of the command: the next one is for the next set.
    resumed_ = waiting_.front();
    waiting_.pop_front();
    command.diskIndex = resumed_.diskIndex;
  }
  if (command.cmdType != POPresMsg::kDisableForUpdate) return Feature::Process(command);

  // The service waits for an answer of its own, however the command ends. Once it has that, it
  // replaces the acceleration's library.
  updateAnswer_ = POFeatMsg(POFeatMsg::kAccelerationChanged).ToStr();
  const int result = Feature::Process(command);
  Json::Value message;
  message["cmd"] = "vardenUpdateDisableResp";
  message["resp"] = updateAnswer_;
  PushToService(GetRespGUID(), message);
  return result;
}

FeatureAnswer PERFFEAT::Refusal(const POPresMsg* command) {
  if (command == nullptr) return FeatureAnswer::kNoneNow;
  POFeatMsg answer(POFeatMsg::kRefusal, command->diskIndex);
  if (command->cmdType == POPresMsg::kScan) {
    answer.respType = POFeatMsg::kScan;
    answer.errType = POFeatMsg::kScanFailed;
  }
  return FeatureAnswer(answer.ToStr(), false);
}

// `to` is the feature that the service shall tell, or this one.
void PERFFEAT::PushToService(const char* to, Json::Value message) {
  message["to"] = to;
  PushMessageToFEATMODULES(product::kServiceFeature, JsonText(message).c_str(), true);
}

FeatureAnswer PERFFEAT::DisableForUpdate(const POPresMsg&) {
  updateAnswer_ = _DisableVARDENForUpdate().ToStr();
  return FeatureAnswer::kNoneNow;
}

// No set that was ordered before switches the acceleration on any more.
FeatureAnswer PERFFEAT::SwitchAcceleration(const POPresMsg& command) {
  for (WaitingSet& set : waiting_) set.isOvertaken = true;
  const bool enable = command.cmdType == POPresMsg::kEnableAcceleration;
  return (enable ? _EnableVARDEN(command.diskIndex) : _DisableVARDEN()).ToStr();
}

FeatureAnswer PERFFEAT::SetMode(const POPresMsg& command) {
  const uint8_t disk = command.diskIndex;
  const auto before = MakeSettledMode(disk);
  if (!before) return FeatureAnswer::kRefused;
  for (WaitingSet& set : waiting_) {
    set.isOvertaken |= set.diskIndex == disk || command.forceDisableVarden == 1;
  }

  POFeatMsg answer(POFeatMsg::kModeSet, disk);
  bool mustWait = false;
  answer.poModeState = _SetPOModeState(disk, command, *before, mustWait);
  if (mustWait) {
    const auto drive = Record(disk);
    _PreCheckVardenUpdateBeforeEnable(drive ? drive->GetSerialNo() : "");
    waiting_.push_back({disk, answer.poModeState, false});
    return FeatureAnswer::kNoneNow;
  }
  UpdateDriveAndVolumeLockedStatus(disk, answer);
  return answer.ToStr();
}

FeatureAnswer PERFFEAT::GoOn(const POPresMsg& command) {
  const auto state =
      resumed_.isOvertaken ? MakeSettledMode(resumed_.diskIndex) : Completed(resumed_);
  if (!state) return FeatureAnswer::kRefused;
  POFeatMsg answer(POFeatMsg::kModeSet, command.diskIndex);
  answer.poModeState = *state;
  return answer.ToStr();
}

FeatureAnswer PERFFEAT::TellDashboard(const POPresMsg& command) {
  return TellFeature("HOME", command.diskIndex, [&](const PoModeState& state) {
    Json::Value told;
    told["HOME_CMD_TYPE"] = 13;
    told["DISK_INDEX"] = command.diskIndex;
    told["mode"] = state.poMode;
    told["IS_MINIMODE"] = command.isMiniMode;
    return told;
  });
}

FeatureAnswer PERFFEAT::TellDriveManagement(const POPresMsg& command) {
  return TellFeature("DM", command.diskIndex, [&](const PoModeState& state) {
    Json::Value told;
    told["CMD_TYPE"] = 6;
    told["DEV_INDEX"] = command.diskIndex;
    told["vardenState"] = state.attrVarden;
    return told;
  });
}

// Not while drives are looked for: what is told might already be wrong.
FeatureAnswer PERFFEAT::TellFeature(const char* code, uint8_t diskIndex,
                                    const std::function<Json::Value(const PoModeState&)>& tell) {
  Json::Value message;
  {
    const std::unique_lock<IMutex> noScan(*host_->GetScanLock(), std::try_to_lock);
    if (!noScan) return FeatureAnswer::kRefused;
    message["param"] = tell(MakeMode(diskIndex));
  }
  PushToService(product::FeatureId(code), message);
  return FeatureAnswer::kNoneNow;
}
