#include "Dev/Pres/UIMGR/telemetry_control.h"

#include <cerrno>

#include "Dev/App/TELEMETRYUI/telemetry_controller.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/user_data.h"
#include "mac/clock.h"

namespace {

constexpr std::chrono::seconds kTimeToReport{30};

}  // namespace

void TelemetryControl::StartFITThread() {
  IFITC* controller = state_.fitCtrl.get();
  if (controller && !controller->StartFITThread())
    TP_LOG(L"UIMGR", Failure, L"Send information failed [" << errno << L"]");
}

void TelemetryControl::UpdateSmartData() {
  IFITC* controller = state_.fitCtrl.get();
  if (controller && !controller->UpdateSMART())
    TP_LOG(L"UIMGR", Failure, L"Update SMART is failed [" << errno << L"]");
}

void TelemetryControl::SetSystemTimeChangedEvent() {
  IFITC* controller = state_.fitCtrl.get();
  if (!controller) return;
  controller->SetTimerEvent();
  TP_LOG(L"UIMGR", Info, L"The system time is changed.");
}

void TelemetryControl::SendDataToServer(unsigned disk) {
  IFITC* controller = state_.fitCtrl.get();
  if (!controller) return;
  controller->SendDataToServer(disk);
  TP_LOG(L"UIMGR", Info, L"FIT Sent log.");
}

void TelemetryControl::UpdateRIRAAllDiskInfoFile() {
  if (IFITC* controller = state_.fitCtrl.get()) controller->UpdateRIRAAllDiskInfoFile();
}

void TelemetryControl::IncrementBannerClickCount() {
  if (IFITC* controller = state_.fitCtrl.get()) controller->IncrementBannerClickCount();
}

bool TelemetryControl::CheckFITFlag() {
  TP_LOG(L"UIMGR", Info, L"Check DIDIRIROZ_EDI file");
  std::error_code unreadable;
  return ghc::filesystem::exists(UserDataFolder() / "DIDIRIROZ_EDI", unreadable);
}

void TelemetryControl::AwaitUninstallReport() {
  IFITC* controller = state_.fitCtrl.get();
  if (!controller) return;
  {
    std::lock_guard lock(uninstallMutex_);
    uninstallReportDone_ = false;
  }
  controller->PrepareUninstallMessage();
  std::unique_lock lock(uninstallMutex_);
  mac::AwaitOther(uninstallCv_, lock, kTimeToReport, [this] { return uninstallReportDone_; });
}

void TelemetryControl::UninstallreportComplete() {
  {
    std::lock_guard lock(uninstallMutex_);
    uninstallReportDone_ = true;
  }
  uninstallCv_.notify_one();
}
