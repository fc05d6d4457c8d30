#include "tests/service/uimgr/neighbours.h"

extern "C" int GetNewFEATMODULES(FEATMODULES** out) {
  *out = madeModules;
  return madeModules ? 1 : 2;
}

extern "C" void CreateNew_FIT(IFITC** out) { *out = new PlayedTelemetry(*madeModules); }

std::shared_ptr<IVM> LoadVersionManager() {
  return std::shared_ptr<IVM>(loadedVersions, [](IVM*) {});
}

void UpdateThread::UpdateTalveronThread() { onUpdate("application"); }
void UpdateThread::UpdateFirmwareThread(std::list<unsigned> disks) {
  onUpdate("firmware " + std::to_string(disks.size()));
}
void UpdateThread::UpdateFeatureThread(const std::string& feature) {
  onUpdate("feature " + feature);
}
void RIRAUpdate::UpdateRIRAThread(unsigned disk) { onUpdate("portable " + std::to_string(disk)); }
void RIRAUpdate::OnRequest_SAreaDownload(unsigned char, const std::string&, bool, bool,
                                         const std::string& folder, const std::string&,
                                         const std::string&, const std::string&) {
  onUpdate("secure area " + folder);
}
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
void RIRAUpdate::SendFITDataImmediately() {}
