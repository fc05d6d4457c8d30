// The telemetry controller: each call becomes a command to the telemetry feature, some of its
// answers become news for the UI manager.

#include "Dev/App/FIT/FITC/fit_messages.h"
#include "Dev/App/TELEMETRYUI/telemetry_controller.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Pres/UIMGR/msg_handler.h"
#include "Dev/Pres/UIMGR/notify_uim.h"
#include "outside/include/featmodules.h"

namespace {

constexpr wchar_t kModule[] = L"TELEMETRYUI";
constexpr const char* kTelemetry = product::FeatureId("FIT");

// Keeps no record of commands under way: an answer is matched by its type alone, so it can't be
// traced to the call that caused it.
class FITCtrl : public IFITC {
 public:
  void Init(INotifyUIM* listener) override { listener_ = listener; }
  void SetMessageHandler(MsgHandler* relay) override {
    relay_ = relay;
    // The id is the same one that `Send` addresses, so the answers heard here come from the
    // feature that is commanded.
    relay->RegisterMessageFunc(kTelemetry, this, &FITCtrl::_HandleResponseMessage);
  }

  bool RequestUnloadComponents() override {
    Send(FITPresMsg::kUnload);
    return false;  // the feature unloads nothing
  }
  bool SetTimerEvent() override { return Send(FITPresMsg::kTimeChanged); }
  bool SendFITImmediately() override { return Send(FITPresMsg::kSendNow); }
  bool SendDataToServer(unsigned disk) override {
    FITPresMsg command(FITPresMsg::kSendDriveLog);
    command.diskIndex = disk;
    return Send(command);
  }
  bool StartFITThread() override { return Send(FITPresMsg::kStartScheduler); }
  bool PrepareUninstallMessage() override { return Send(FITPresMsg::kPrepareUninstall); }
  bool UpdateSMART() override { return Send(FITPresMsg::kUpdateSmart); }
  void GetFeatureUsage() override { Send(FITPresMsg::kGetUsage); }
  void SetFeatureUsage(std::string&& usage) override {
    FITPresMsg command(FITPresMsg::kSetUsage);
    // The swap takes the caller's text without copying it; the caller's string is left with what
    // the new command held.
    command.featureUsage.swap(usage);
    Send(command);
  }
  void IncrementBannerClickCount() override { Send(FITPresMsg::kCountBannerClick); }
  void UpdateRIRAAllDiskInfoFile() override { Send(FITPresMsg::kUpdatePortableDrives); }
  void FITPauseSending() override { Send(FITPresMsg::kPause); }
  void FITResumeSending() override { Send(FITPresMsg::kResume); }

 private:
  // Always true: what becomes of the command is for the feature to say.
  bool Send(const FITPresMsg& command) const {
    // Without a relay the command is dropped. The temporary string lives until the end of the
    // whole statement, so the pointer is valid during the call, but not after it.
    if (relay_ != nullptr) relay_->featModules->SendP2FMessage(kTelemetry, command.ToStr().c_str());
    return true;
  }
  // For commands that need nothing but their type. The explicit `FITPresMsg` selects the overload
  // above; passing the bare enumerator on would call this one again without end.
  bool Send(FITPresMsg::Command command) const { return Send(FITPresMsg(command)); }

  // Only two types of answer are passed on, and others are ignored without a log entry.
  // `listener_` is used unchecked, which is why `Init` has to come before `SetMessageHandler`.
  void _HandleResponseMessage(const char*, const char* text, bool) {
    AtBoundary(kModule, __func__, [&] {
      FITFeatMsg answer;
      if (!answer.Parse(text)) {
        TP_LOG_AS("_HandleResponseMessage", kModule, Failure, L"Failed to parse the message");
      } else if (answer.respType == FITFeatMsg::kStoredUsage) {
        listener_->GetFeatureUsageComplete(answer.featureUsage);
      } else if (answer.respType == FITFeatMsg::kUninstallPrepared) {
        listener_->UninstallreportComplete();
      }
    });
  }

  MsgHandler* relay_ = nullptr;     // both are set before the first command
  INotifyUIM* listener_ = nullptr;  // and belong to the UI manager
};

}  // namespace

extern "C" EXPORTED void CreateNew_FIT(IFITC** out) {
  // `*out` is written only once the object exists, so if `new` throws, it keeps the value the
  // caller gave it.
  AtBoundary(kModule, __func__, [&] { *out = new FITCtrl; });
}
