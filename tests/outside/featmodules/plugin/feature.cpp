// A feature plug-in for tests. Its identifier is the name of its file, and it pushes each command
// back; "wait" waits for a command of the type 9, "slow" takes a minute, and "long" goes on beside
// the others until "short" comes. A name such as "hangs-command" says what it does wrong, and when:
// while it is made, in each command, or at its end. What hangs goes on using all that it was lent,
// and keeps the first drive.

#include <dlfcn.h>

#include <condition_variable>
#include <filesystem>
#include <mutex>
#include <stdexcept>

#include "Dev/BL/DRIVEINFO/claims.h"
#include "Dev/CPL/system.h"
#include "Dev/Feat/FEATPOLICY/feature_policy.h"
#include "Dev/Foun/export.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "mac/clock.h"
#include "outside/PBF/plain_feature.h"

namespace {

std::string OwnName() {
  Dl_info info{};
  dladdr(reinterpret_cast<void*>(&OwnName), &info);
  return std::filesystem::path(info.dli_fname).stem().string().substr(3);
}

class TestFeature : public PlainFeature {
 public:
  TestFeature() { Misbehave("making"); }
  const char* GetRespGUID() override { return name_.c_str(); }
  int ProcessCmd(const char* json) override {
    Misbehave("command");
    const std::string command = json;
    if (command == "wait") {
      PushMessageToFEATMODULES(GetRespGUID(), "waits", true);
      std::unique_lock lock(mutex_);
      changed_.wait(lock, [&] { return stopped_; });
    }
    if (command == "slow") {
      PushMessageToFEATMODULES(GetRespGUID(), "has begun", true);
      mac::Sleep(std::chrono::minutes(1));
    }
    if (command == "long" || command == "short") isBusy_ = command == "long";
    PushMessageToFEATMODULES(GetRespGUID(), json, true);
    if (command.find(":9") != std::string::npos) {
      const std::lock_guard lock(mutex_);
      stopped_ = true;
      changed_.notify_all();
    }
    return 1;
  }
  int RequestToCompleteJobToFEATPOLICY() override { return isBusy_ ? 2 : 1; }
  void Release() override {
    Misbehave("end");
    delete this;
  }

 private:
  void Misbehave(const std::string& when) {
    if (name_ == "throws-" + when) throw std::runtime_error(name_);
    if (name_ != "hangs-" + when) return;
    const auto claim = lent_ ? DriveClaim(*lent_->GetDIM(), 0) : DriveClaim();
    for (;; mac::Sleep(std::chrono::milliseconds(1))) {
      if (lent_ != nullptr) UseAll();
    }
  }
  void UseAll() {
    lent_->GetFeatPolicy()->CheckToFeatureBehavior(GetRespGUID());
    lent_->GetDIM()->GetArrangedDiskIndex();
    const ISILDevIndex* index = nullptr;
    lent_->GetDevIndexList()->GetDevIndex(&index, 0);
    const auto platform = Make<ICPLSystem>(*lent_->GetCPLManager());
    if (lent_->GetScanLock()->try_lock()) lent_->GetScanLock()->unlock();
    PushMessageToFEATMODULES(GetRespGUID(), "still here", false);
  }

  const std::string name_ = OwnName();
  std::mutex mutex_;
  std::condition_variable changed_;
  bool stopped_ = false;
  bool isBusy_ = false;
};

}  // namespace

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  *out = new TestFeature;
  return 1;
}
