/*
 * Takes the user's commands, each by the method that the constructor's table gives it, and hands
 * slow work to one worker through Start. Start answers at once that the operation has begun; its
 * end is told later by the function given to operations_, which sends the last message. In
 * between, the manager calls back with progress, blocks and time estimates, and TellNewest passes
 * them to the plug-in made last. Pause and Stop don't wait for the operation, so their answer
 * doesn't mean that it is over.
 */
#include "Dev/App/DIS/DIAGFEAT/diag_feat.h"
#include "Dev/App/DIS/DIAGFEAT/findings.h"
#include "Dev/App/DIS/DIAGFEAT/log.h"
#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/export.h"

using Command = DISPresMsg;

namespace {

// The diagnosis manager tells plain functions how an operation goes on. What they hear is for the
// plug-in that was made last.
std::atomic<DIAGFEAT*> newest = nullptr;

template <class Tell>
void TellNewest(Tell tell) {
  // Reads the pointer once, so that the test and the call see the same plug-in even if another is
  // made in between.
  if (DIAGFEAT* plugin = newest) tell(*plugin);
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<DIAGFEAT>(out, kModule);
}

DIAGFEAT::DIAGFEAT()
    : Feature(kModule,
              {{Command::kDiskInfo, &DIAGFEAT::DiskInfo},
               {Command::kFullScan, &DIAGFEAT::StartFullScan},
               {Command::kRecoverFullScan, &DIAGFEAT::StartRecovery},
               {Command::kPauseFullScan, &DIAGFEAT::Pause},
               {Command::kResumeFullScan, &DIAGFEAT::StartFullScan},
               {Command::kShortScan, &DIAGFEAT::StartShortScan},
               {Command::kRecoverShortScan, &DIAGFEAT::StartRecovery},
               {Command::kExtendedSelfTest, &DIAGFEAT::StartSelfTest},
               {Command::kShortSelfTest, &DIAGFEAT::StartSelfTest},
               {Command::kStop, &DIAGFEAT::Stop}},
              "Failed to parse message, error code:" + GetTalErrorCode(103)),
      manager_(LoadObject<CreateDiagnosisFunction>("DIAGLOGIC", "GetNewDIAGLOGIC")),
      operations_(kModule, [this](const DISFeatMsg& last) { Notify(last.ToStr(), true); }) {
  // Without a manager no callback is set, and Process refuses each command, so the handlers use
  // manager_ without a test of their own.
  if (!manager_) {
    TP_LOG(kModule, Failure, L"Failed to load library, error code:" << GetTalErrorCode(100));
    return;
  }
  // Comes before the callbacks are set, so that the first call already finds this plug-in.
  newest = this;
  manager_->SetProgressCallbackFunc(
      [](uint8_t percent) { TellNewest([&](DIAGFEAT& to) { to.TellProgress(percent); }); });
  manager_->SetGUIBlockUpdateCallbackFunc(
      [](DIS_ExecResult block) { TellNewest([&](DIAGFEAT& to) { to.TellBlock(block); }); });
  manager_->SetEstimatedTimeCallBackFunc(
      [](int64_t seconds) { TellNewest([&](DIAGFEAT& to) { to.estimatedTime_ = seconds; }); });
}

// Waits for the operation that works.
DIAGFEAT::~DIAGFEAT() {
  // Comes first, because the worker's last operation still uses the members, and its callbacks
  // still find this plug-in through newest.
  operations_.Close();
  DIAGFEAT* self = this;
  // Clears the pointer only if it still names this plug-in; one made later goes on hearing the
  // manager.
  newest.compare_exchange_strong(self, nullptr);
}

void DIAGFEAT::InjectHOSTOPSObjToBL() {
  if (manager_) return manager_->SetZOR(host_->GetDevIndexList(), host_->GetZORManager());
  TP_LOG(kModule, Failure, L"Object is null, error code:" << GetTalErrorCode(119));
}

int DIAGFEAT::Process(Command& command) {
  return manager_ ? Feature::Process(command) : Refuse(&command);
}

FeatureAnswer DIAGFEAT::Refusal(const Command*) { return DISFeatMsg(DISFeatMsg::kRefused).ToStr(); }

std::shared_ptr<Operation> DIAGFEAT::NewOperation(const Command& command,
                                                  DISFeatMsg::eResponse response,
                                                  DISFeatMsg::eScan scan) const {
  // Also true when the latest operation was told to end but still works; the new one then waits
  // its turn on the worker.
  if (operations_.CanStart()) {
    return std::make_shared<Operation>(command.diskIndex, response, scan);
  }
  TP_LOG(kModule, Failure, L"Another operation is running");
  return nullptr;
}

FeatureAnswer DIAGFEAT::Start(std::shared_ptr<Operation> operation, Work work) {
  DISFeatMsg answer(DISFeatMsg::kStarted);
  answer.diskIndex = operation->disk;
  operations_.Start(std::move(operation), [this, work](Operation& begun) { (this->*work)(begun); });
  return answer.ToStr();
}

bool DIAGFEAT::NamesDrive(const Command& command) const {
  const bool does = command.hasDiskIndex &&
                    WholeDrive::At(*host_, command.diskIndex, WholeDrive::kAlsoTheSystems);
  if (!does) TP_LOG(kModule, Failure, L"There is no such drive");
  return does;
}

// Other operations than full scans go on, and the answer is the same.
FeatureAnswer DIAGFEAT::Pause(const Command&) {
  Operation* operation = operations_.Latest();
  if (operation != nullptr && operation->canPause) operation->Pause();
  return Ending(true);
}

FeatureAnswer DIAGFEAT::Stop(const Command&) {
  Operation* operation = operations_.Latest();
  if (operation == nullptr) return Ending(true);
  // A self-test is ended by the manager, and only a return of 1 counts as done. Other operations
  // are told to stop and answered at once.
  if (operation->IsSelfTest()) return Ending(manager_->ExecAbortSelfTest(*operation) == 1);
  operation->Stop();
  return Ending(true);
}

// The answer to both.
std::string DIAGFEAT::Ending(bool isDone) const {
  DISFeatMsg answer(DISFeatMsg::kStopping);
  answer.errType = isDone ? DISFeatMsg::kDone : DISFeatMsg::kFailed;
  if (const Operation* operation = operations_.Latest()) answer.scanType = operation->scan;
  return answer.ToStr();
}

void DIAGFEAT::TellProgress(uint8_t percent) {
  DISFeatMsg news(DISFeatMsg::kProgress);
  // Takes the kind from Running, since Latest may already be a newer operation that waits.
  news.scanType = operations_.Running();
  news.progress = percent;
  news.estimatedTime = estimatedTime_;
  Notify(news.ToStr());
}

void DIAGFEAT::TellBlock(const DIS_ExecResult& block) {
  DISFeatMsg news(DISFeatMsg::kBlock);
  news.scanType = operations_.Running();
  news.result = ToMessage(block);
  Notify(news.ToStr(), true);
}

Owned<IDIComm> DIAGFEAT::Record(unsigned disk) const {
  return Owned<IDIComm>(host_->GetDIM()->GetNewDiskInfo_Common(disk));
}
