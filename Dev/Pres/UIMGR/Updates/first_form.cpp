// The workers before they can update anything: no drive has an update, and a run ends at once.

#include "Dev/Pres/UIMGR/Updates/rira_update.h"
#include "Dev/Pres/UIMGR/Updates/update_thread.h"
#include "Dev/Pres/UIMGR/common.h"

void UpdateThread::UpdateTalveronThread() {
  constexpr unsigned kFailed = 8;
  if (const auto report = common_->GetNotifyTalveronUpdateCbFunc()) report(kFailed);
}

void UpdateThread::UpdateFirmwareThread(std::list<unsigned>) {}

void UpdateThread::UpdateFeatureThread(const std::string& feature) {
  if (const auto report = common_->GetNotifyFeatureUpdateCbFunc()) report(false, feature);
}

void RIRAUpdate::UpdateRIRAThread(unsigned) {}
void RIRAUpdate::OnRequest_SAreaDownload(unsigned char, const std::string&, bool, bool,
                                         const std::string&, const std::string&, const std::string&,
                                         const std::string&) {}
void RIRAUpdate::DeleteSAreaFiles(const std::string&) {}
bool RIRAUpdate::CheckRIRAUpdatable_FW(const AdditionalFeatureForOneDrive&) { return false; }
bool RIRAUpdate::CheckRIRAUpdatable_BB(const AdditionalFeatureForOneDrive&, std::string&) {
  return false;
}
bool RIRAUpdate::CheckRIRAUpdatable_SArea(const AdditionalFeatureForOneDrive&, std::string&) {
  return false;
}
bool RIRAUpdate::CheckRIRAUpdatable_SArea_PSID(const AdditionalFeatureForOneDrive&, std::string&) {
  return false;
}

void RIRAUpdate::UpdateOprStageProgress(const std::string& operation, const std::string& stage) {
  if (const auto report = common_->GetNotifyOprStageProgressCbFunc()) report(operation, stage);
}

void RIRAUpdate::SendFITDataImmediately() {}
