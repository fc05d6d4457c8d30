// What the server's last answers say.

#include "Dev/BL/VERMGR/lists.h"
#include "Dev/BL/VERMGR/manager.h"
#include "Dev/BL/VERMGR/offers.h"
#include "Dev/Foun/versions.h"

namespace {

using Notice = R2::BaseSystemNoticeInfo;

template <class T>
std::vector<T> Column(const std::vector<Notice>& notices, T Notice::*field) {
  std::vector<T> column;
  for (const Notice& notice : notices) column.push_back(notice.*field);
  return column;
}

template <class T>
std::vector<std::vector<T>> Columns(const R2& answer, T Notice::*field) {
  std::vector<std::vector<T>> columns;
  for (const R2::SSDInfo& drive : answer.drives) columns.push_back(Column(drive.notices, field));
  return columns;
}

}  // namespace

void VersionManager::GetNoticeList(INoticeList** out) {
  std::vector<std::string> texts;
  std::lock_guard lock(mutex_);
  for (const R1::BaseNoticeInfo& notice : r1_.notices) texts.push_back(notice.content);
  *out = new NoticeList(std::move(texts));
}

void VersionManager::GetFuncLinks(std::unique_ptr<IFuncLinks>& out, bool fill) {
  out = std::make_unique<FuncLinks>();
  if (!fill) return;
  std::lock_guard lock(mutex_);
  for (const R1::BaseFuncLinkInfo& link : r1_.funcLinks)
    out->addFuncLink({link.name, link.version, link.url});
}

void VersionManager::GetSystemNoticeFeedbackList(std::vector<std::string>& out) {
  out = Column(GetSecondAnswer().notices, &Notice::feedback);
}
void VersionManager::GetSystemNoticeItemList(std::vector<std::string>& out) {
  out = Column(GetSecondAnswer().notices, &Notice::item);
}
void VersionManager::GetSystemNoticeStateList(std::vector<std::string>& out) {
  out = Column(GetSecondAnswer().notices, &Notice::check);
}
void VersionManager::GetSystemNoticeLevel(std::vector<int>& out) {
  out = Column(GetSecondAnswer().notices, &Notice::level);
}
void VersionManager::GetSystemNoticeBalloonAlarm(std::vector<bool>& out) {
  out = Column(GetSecondAnswer().notices, &Notice::balloonAlarmAvail);
}

void VersionManager::GetSSDSystemNoticeFeedbackList(std::vector<std::vector<std::string>>& out) {
  out = Columns(GetSecondAnswer(), &Notice::feedback);
}
void VersionManager::GetSSDSystemNoticeItemList(std::vector<std::vector<std::string>>& out) {
  out = Columns(GetSecondAnswer(), &Notice::item);
}
void VersionManager::GetSSDSystemNoticeStateList(std::vector<std::vector<std::string>>& out) {
  out = Columns(GetSecondAnswer(), &Notice::check);
}
void VersionManager::GetSSDSystemNoticeLevelList(std::vector<std::vector<int>>& out) {
  out = Columns(GetSecondAnswer(), &Notice::level);
}
void VersionManager::GetSSDSystemNoticeNotiBalloonAlaramList(std::vector<std::vector<bool>>& out) {
  out = Columns(GetSecondAnswer(), &Notice::balloonAlarmAvail);
}

size_t VersionManager::GetSSDSystemNoticeDiskSize() { return GetSecondAnswer().drives.size(); }
size_t VersionManager::GetSSDSystemNoticeSize(unsigned char drive) {
  return GetSecondAnswer().drives.at(drive).notices.size();
}
size_t VersionManager::GetSystemNoticeSize() { return GetSecondAnswer().notices.size(); }

const char* VersionManager::GetSSDInfoModelName(unsigned char drive) {
  return GetSecondAnswer().drives.at(drive).model.c_str();
}
const char* VersionManager::GetSSDInfoSerialNo(unsigned char drive) {
  return GetSecondAnswer().drives.at(drive).serialNumber.c_str();
}
unsigned VersionManager::GetSSDInfoTempWarn(unsigned char drive) {
  return GetSecondAnswer().drives.at(drive).warningTemperature;
}
unsigned VersionManager::GetSSDInfoTempCrit(unsigned char drive) {
  return GetSecondAnswer().drives.at(drive).criticalTemperature;
}

void VersionManager::GetBasicSpecific(AddFeatsForSSD& record) {
  AddBasicOffers(GetSecondAnswer(), functions_, record);
}

void VersionManager::GetModelSpecific(const char* serialNumber, AddFeatsForSSD& record,
                                      const char* model) {
  const R2::SSDInfo* drive = FindDrive(GetSecondAnswer(), serialNumber, model);
  if (drive != nullptr) AddDriveOffers(*drive, functions_, record);
}

// The application on offer.

bool VersionManager::IsTalveronUpdateAvailable() {
  const std::string installed = functions_.GetApplication().version;
  const std::string& offered = GetSecondAnswer().installer.version;
  return !installed.empty() && IsOlder(installed, offered);
}
const char* VersionManager::GetTalveronUpdateVersion() {
  return GetSecondAnswer().installer.version.c_str();
}
const char* VersionManager::GetTalveronUpdateURL() {
  return GetSecondAnswer().installer.url.c_str();
}
const char* VersionManager::GetTalveronUpdateNotice() {
  return GetSecondAnswer().installer.notice.c_str();
}
bool VersionManager::GetTalveronUpdateAlarm() { return GetSecondAnswer().installer.balloonAlarm; }
