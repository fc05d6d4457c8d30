#include "Dev/App/FIT/TELEMFEAT/telem_feat.h"
#include "Dev/Feat/FEATPOLICY/feature_policy.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/json.h"

namespace {

constexpr wchar_t kModule[] = L"TELEMFEAT";

bool MayTakeLong(const FITPresMsg& command) {
  return command.cmdType == FITPresMsg::kUpdateSmart || command.cmdType == FITPresMsg::kSendNow ||
         command.cmdType == FITPresMsg::kSendDriveLog;
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<TELEMFEAT>(out, kModule);
}

TELEMFEAT::~TELEMFEAT() {
  if (engine_) engine_->Stop();
  longCommands_.Close();
}

void TELEMFEAT::InjectHOSTOPSObjToBL() {
  if (engine_) return engine_->SetHOSTOPS(host_->GetCPLManager());
  TP_LOG(kModule, Failure, L"Object is null");
}

// The engine may build a report on a thread of its own. It then asks the feature policy as a
// command does.
void TELEMFEAT::BindCollector() {
  COL& collector = *engine_->GetCollector();
  collector.SetDIMHolder(&holder_);
  collector.SetZOR(host_->GetZORManager(), host_->GetDevIndexList());
  collector.SetFeatureCallbacks([this] { return AskToFEATPOLICY(); },
                                [this](bool running) {
                                  host_->GetFeatPolicy()->SetFeatureStatus(GetRespGUID(), running);
                                  return 1;
                                });
}

int TELEMFEAT::ProcessCmd(const char* json) {
  return AtBoundary(kModule, __func__, 2, [&] {
    FITPresMsg command;
    if (!command.Parse(json)) {
      TP_LOG_AS("ProcessCmd", kModule, Failure, L"Failed to parse the message");
      return 2;
    }
    if (engine_) BindCollector();
    if (engine_ && command.cmdType == FITPresMsg::kStartScheduler) {
      engine_->CreateSCHEThread();
      answer_ = FITFeatMsg(FITFeatMsg::kSchedulerStarted).ToStr();
      return 1;
    }
    if (!MayTakeLong(command)) return Run(command, answer_);
    longCommands_.Start([this, command] {
      std::string answer;
      Run(command, answer);
    });
    return 1;
  });
}

int TELEMFEAT::Run(const FITPresMsg& command, std::string& answer) {
  std::string own;
  int result = AskToFEATPOLICY();
  if (result == 1) {
    const bool done = AtBoundary(kModule, "_ProcessFITCmd", [&] {
      if (engine_) own = _ProcessFITCmd(command);
    });
    result = done ? RequestToCompleteJobToFEATPOLICY() : 2;
    SendResponseToFEATMODULES();
  }
  if (result != 1) {
    TP_LOG(kModule, Failure, L"FIT cannot be executed.");
    own.clear();
  }
  // The service waits for this one before it ends.
  if (command.cmdType == FITPresMsg::kPrepareUninstall)
    own = FITFeatMsg(FITFeatMsg::kUninstallPrepared).ToStr();
  if (own.empty()) return result;
  answer = own;
  PushMessageToFEATMODULES(GetRespGUID(), answer.c_str(), false);
  return result;
}

std::string TELEMFEAT::_ProcessFITCmd(const FITPresMsg& command) {
  COL& collector = *engine_->GetCollector();
  switch (command.cmdType) {
    case FITPresMsg::kTimeChanged:
      if (engine_->SetTimeChangeEvent() == 1)
        return FITFeatMsg(FITFeatMsg::kTimeChangeHandled).ToStr();
      TP_LOG(kModule, Failure, L"Time change event failed.");
      break;
    case FITPresMsg::kUpdateSmart:
      collector.UpdateSMARTInfoFromFile();
      break;
    case FITPresMsg::kUnload:
      return FITFeatMsg(FITFeatMsg::kUnloadHeard).ToStr();
    case FITPresMsg::kPrepareUninstall:
      engine_->CreateUninstallReportData();
      break;
    case FITPresMsg::kGetUsage:
      return FITFeatMsg(FITFeatMsg::kStoredUsage, collector.ReadFeatureUsageFromFile()).ToStr();
    case FITPresMsg::kSetUsage:
      collector.WriteFeatureUsageToFile(command.featureUsage);
      return FITFeatMsg(FITFeatMsg::kUsageStored, command.featureUsage).ToStr();
    case FITPresMsg::kCountBannerClick:
      collector.IncrementBannerClickCount();
      break;
    case FITPresMsg::kUpdatePortableDrives:
      collector.UpdateRiraAllDiskInfoFile();
      break;
    case FITPresMsg::kSendNow:
      if (engine_->SendFITImmediately() == 1) return FITFeatMsg(FITFeatMsg::kSent).ToStr();
      TP_LOG(kModule, Failure, L"Sending FIT Immediately Failed.");
      break;
    case FITPresMsg::kPause:
      engine_->PauseTelemetryCollection();
      TP_LOG(L"TELEMETRY", Info, L"pause collection");
      break;
    case FITPresMsg::kResume:
      engine_->ResumeTelemetryCollection();
      TP_LOG(L"TELEMETRY", Info, L"Resumed collection");
      break;
    case FITPresMsg::kSendDriveLog:
      SendDriveLog(command.diskIndex);
      break;
    default:
      break;
  }
  return "";
}

// The home dashboard shows the result. The history has every attempt, also one that failed.
void TELEMFEAT::SendDriveLog(unsigned disk) {
  const bool sent = engine_->SendDataToServer(disk) == 1;
  if (!sent) TP_LOG(kModule, Failure, L"Sending log data Failed.");
  engine_->UpdateTransferHistory(disk);
  Json::Value result;
  result["DISK_INDEX"] = disk;
  result["RESP_TYPE"] = 18;
  result["result"] = sent ? 1 : 0;
  PushMessageToFEATMODULES(product::FeatureId("HOME"), JsonText(result).c_str(), false);
}
