#include "Dev/Pres/UIMGR/uimgr.h"

#include "Dev/Foun/logger.h"
#include "outside/include/featmodules.h"

namespace {

// From the service's kinds of records to the logger's levels; 0 writes none.
constexpr int kLevels[] = {5, 4, 0, 3, 2, 1};

}  // namespace

int UIMgr::Init(const char* language, void (*scanComplete)()) {
  SetLanguage(language);
  state.scanCompleteCb = scanComplete;
  scans.Init();
  return 1;
}

void UIMgr::Release() {
  scans.End();
  updates.End();
  acceleration.End();
  state.verMgr.Set(nullptr);
  banners.End();
  // The feature module manager pushes to the relay, which calls the telemetry controller, which
  // sends through the feature module manager. So the messages come to rest first.
  messages.EndRelay();
  state.featModules.End();
  state.fitCtrl.End();
  delete this;
}

void UIMgr::SetLanguage(const char* language) {
  std::lock_guard lock(state.listsMutex);
  state.language = language;
}

std::string UIMgr::Language() {
  std::lock_guard lock(state.listsMutex);
  return state.language;
}

void UIMgr::SetAppCrashMessage(const wchar_t* message) {
  std::lock_guard lock(state.listsMutex);
  state.appCrashMessage = message;
}

void UIMgr::WriteUIMLOG(int kind, const wchar_t* module, const wchar_t* message, int line,
                        const wchar_t* function) {
  const bool known = kind >= 0 && kind < static_cast<int>(std::size(kLevels));
  const int level = known ? kLevels[kind] : 0;
  Logger* logger = TPLoggerDLL::GetInst()->GetLogger();
  if (level != 0 && logger != nullptr) logger->Log(line, function, module, level, message);
}

std::string UIMgr::GetFuncLinks() {
  std::lock_guard lock(state.listsMutex);
  return state.funcLinks;
}

std::string UIMgr::GetServerAddress() {
  const std::shared_ptr<IVM> versions = state.verMgr.get();
  return versions ? versions->GetServerAddressFromFile() : "";
}

unsigned UIMgr::LoadFeature(const unsigned& feature) { return featList.LoadFeature(feature); }

void UIMgr::Notification::SMARTComplete() { owner_.telemetry.UpdateSmartData(); }

void UIMgr::Notification::UninstallreportComplete() { owner_.telemetry.UninstallreportComplete(); }

bool UIMgr::Notification::DownloadVardenUpdate(const char* serialNumber, const wchar_t* featureCode,
                                               bool isOrdered) {
  return owner_.acceleration.DownloadVardenUpdate(serialNumber, featureCode, isOrdered);
}

bool UIMgr::Notification::ReplaceVardenUpdate(bool isOrdered) {
  return owner_.acceleration.ReplaceVardenUpdate(isOrdered);
}

bool UIMgr::Notification::ForceDeleteVardenUpdate() {
  return owner_.acceleration.ForceDeleteVardenUpdate();
}

void UIMgr::Notification::WriteVARDENT3Data(std::string serialNumber, std::string targetVersion,
                                            uint8_t state) {
  owner_.acceleration.WriteVARDENT3Data(std::move(serialNumber), std::move(targetVersion), state);
}

VardenStatusInfo UIMgr::Notification::GetVardenStatus() {
  return DriveAcceleration::GetVardenStatus();
}

void UIMgr::Notification::GetFeatureUsageComplete(const std::string& usage) {
  owner_.featureUsage.GetFeatureUsageComplete(usage);
}
