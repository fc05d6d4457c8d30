/*
 * Takes telemetry commands and passes them to the engine and its collector. `Process` binds the
 * collector, then goes one of three ways: starting the scheduler and preparing an uninstall are
 * handled on the spot, long commands go to `longCommandQueue_`, and the rest run at once through
 * the table that the constructor gives to `Feature`. Queued commands end up in that same table,
 * only later and on the queue's thread. Without an engine each command is refused.
 */
#include "Dev/App/FIT/TELEMFEAT/telem_feat.h"
#include "Dev/Feat/FEATPOLICY/feature_policy.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/json.h"

namespace {

constexpr wchar_t kModule[] = L"TELEMFEAT";

using Command = FITPresMsg;

// A new command that builds or sends a report belongs here too, or it holds up its caller.
bool MayTakeLong(const Command& command) {
  return command.cmdType == Command::kUpdateSmart || command.cmdType == Command::kSendNow ||
         command.cmdType == Command::kSendDriveLog;
}

FeatureAnswer Answer(FITFeatMsg::Answer type, const std::string& usage = "") {
  return {FITFeatMsg(type, usage).ToStr(), false};
}

// A command that only has the collector do something, and no answer.
template <class Result>
auto Collect(Result (COL::*work)()) {
  // `work` is captured by value, because the table keeps the lambda long after this call has
  // returned. The collector's result is dropped, whatever its type.
  return [work](TELEMFEAT& feature, const Command&) {
    (feature.Collector().*work)();
    return FeatureAnswer::kNoneNow;
  };
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<TELEMFEAT>(out, kModule);
}

// `kStartScheduler` and `kPrepareUninstall` have no row, as `Process` deals with them before the
// table is reached.
TELEMFEAT::TELEMFEAT()
    : Feature(kModule, {{Command::kTimeChanged, &TELEMFEAT::ChangeTime},
                        {Command::kUpdateSmart, Collect(&COL::UpdateSMARTInfoFromFile)},
                        {Command::kUnload, &TELEMFEAT::Unload},
                        {Command::kGetUsage, &TELEMFEAT::GetUsage},
                        {Command::kSetUsage, &TELEMFEAT::SetUsage},
                        {Command::kCountBannerClick, Collect(&COL::IncrementBannerClickCount)},
                        {Command::kUpdatePortableDrives, Collect(&COL::UpdateRiraAllDiskInfoFile)},
                        {Command::kSendNow, &TELEMFEAT::SendNow},
                        {Command::kPause, &TELEMFEAT::Pause},
                        {Command::kResume, &TELEMFEAT::Resume},
                        {Command::kSendDriveLog, &TELEMFEAT::SendDriveLog}}) {}

TELEMFEAT::~TELEMFEAT() {
  // The engine is stopped before the queue is closed, since a queued job may still be at work in
  // it.
  if (engine_) engine_->Stop();
  longCommandQueue_.Close();
}

void TELEMFEAT::InjectHOSTOPSObjToBL() {
  if (engine_) return engine_->SetHOSTOPS(host_->GetCPLManager());
  TP_LOG(kModule, Failure, L"Object is null");
}

// The engine may build a report on a thread of its own. It then asks the feature policy as a
// command does.
void TELEMFEAT::BindCollector() {
  COL& collector = Collector();
  collector.SetDIMHolder(&holder_);
  collector.SetZOR(host_->GetZORManager(), host_->GetDevIndexList());
  // Both callbacks hold `this`, and the collector has the address of `holder_`, so it may use none
  // of them once the feature is gone.
  collector.SetFeatureCallbacks([this] { return AskToFEATPOLICY(); },
                                [this](bool running) {
                                  host_->GetFeatPolicy()->SetFeatureStatus(GetRespGUID(), running);
                                  return 1;
                                });
}

int TELEMFEAT::Process(Command& command) {
  // Has to come first: `BindCollector` goes through `engine_` without a test of its own.
  if (!engine_) return Refuse(&command);
  BindCollector();
  if (command.cmdType == Command::kStartScheduler) {
    engine_->CreateSCHEThread();
    // This answer is only kept, while the one for the uninstall below is sent with `Notify` as
    // well.
    Keep(Answer(FITFeatMsg::kSchedulerStarted).json);
    return 1;
  }
  // It only reads what is known of the drives, so it asks nobody: refused, it would send nothing.
  if (command.cmdType == Command::kPrepareUninstall) {
    engine_->CreateUninstallReportData();
    const FeatureAnswer answer = Answer(FITFeatMsg::kUninstallPrepared);
    Keep(answer.json);
    Notify(answer.json, answer.visible);
    return 1;
  }
  if (!MayTakeLong(command)) return Feature::Process(command);
  // The job gets a copy, because the caller's command may be gone when its turn comes. `mutable`
  // is needed as `Process` takes a reference that isn't const.
  longCommandQueue_.Start([this, command]() mutable { Feature::Process(command); });
  return 1;
}

// The service waits for the answer to one command before it ends.
FeatureAnswer TELEMFEAT::Refusal(const Command* command) {
  if (command == nullptr) return FeatureAnswer::kNoneNow;
  TP_LOG(kModule, Failure, L"FIT cannot be executed.");
  if (command->cmdType != Command::kPrepareUninstall) return FeatureAnswer::kNoneNow;
  // The same answer as after success, so whoever waits can't tell the two apart.
  return Answer(FITFeatMsg::kUninstallPrepared);
}

FeatureAnswer TELEMFEAT::ChangeTime(const Command&) {
  if (engine_->SetTimeChangeEvent() == 1) return Answer(FITFeatMsg::kTimeChangeHandled);
  TP_LOG(kModule, Failure, L"Time change event failed.");
  return FeatureAnswer::kNoneNow;
}

// Only confirms that the command was heard. The engine runs on until the destructor stops it.
FeatureAnswer TELEMFEAT::Unload(const Command&) { return Answer(FITFeatMsg::kUnloadHeard); }

FeatureAnswer TELEMFEAT::GetUsage(const Command&) {
  return Answer(FITFeatMsg::kStoredUsage, Collector().ReadFeatureUsageFromFile());
}

FeatureAnswer TELEMFEAT::SetUsage(const Command& command) {
  Collector().WriteFeatureUsageToFile(command.featureUsage);
  // Sends back the text of the command, not what the file holds after the write.
  return Answer(FITFeatMsg::kUsageStored, command.featureUsage);
}

FeatureAnswer TELEMFEAT::SendNow(const Command&) {
  if (engine_->SendFITImmediately() == 1) return Answer(FITFeatMsg::kSent);
  TP_LOG(kModule, Failure, L"Sending FIT Immediately Failed.");
  return FeatureAnswer::kNoneNow;
}

FeatureAnswer TELEMFEAT::Pause(const Command&) {
  engine_->PauseTelemetryCollection();
  TP_LOG(L"TELEMETRY", Info, L"pause collection");
  return FeatureAnswer::kNoneNow;
}

FeatureAnswer TELEMFEAT::Resume(const Command&) {
  engine_->ResumeTelemetryCollection();
  TP_LOG(L"TELEMETRY", Info, L"Resumed collection");
  return FeatureAnswer::kNoneNow;
}

// The home dashboard shows the result. The history has every attempt, also one that failed.
FeatureAnswer TELEMFEAT::SendDriveLog(const Command& command) {
  // Runs on the queue's thread. The outcome reaches the dashboard as a message, 1 for sent and 0
  // for failed, so there is no answer of its own even after success.
  const bool sent = engine_->SendDataToServer(command.diskIndex) == 1;
  if (!sent) TP_LOG(kModule, Failure, L"Sending log data Failed.");
  engine_->UpdateTransferHistory(command.diskIndex);
  Json::Value result;
  result["DISK_INDEX"] = command.diskIndex;
  result["RESP_TYPE"] = 18;
  result["result"] = sent ? 1 : 0;
  PushMessageToFEATMODULES(product::FeatureId("HOME"), JsonText(result).c_str(), false);
  return FeatureAnswer::kNoneNow;
}
