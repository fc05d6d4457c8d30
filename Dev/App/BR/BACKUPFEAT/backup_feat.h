// The backup feature: it tells which drives and volumes can hold backups and what a backup would
// copy, keeps the user's choice, and starts backups and restores.
//
// Those run on threads of their own (Engine/backup_mgr.h), so commands are answered while they do.
// What a command needs is read for it alone. Only two commands name no drive, and mean the one that
// was described last.

#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/backup_mgr.h"
#include "Dev/App/BR/BACKUPFEAT/Stored/bkp_scheduler.h"
#include "Dev/App/BR/BACKUPFEAT/Stored/br_pref_mgr.h"
#include "Dev/App/BR/BKPInfo/backup_info_file.h"
#include "Dev/App/BR/BRC/br_feat_msg.h"
#include "Dev/App/BR/BRC/br_pres_msg.h"
#include "Dev/App/FeatCommon/feature.h"

inline constexpr wchar_t kModule[] = L"BACKUPFEAT";  // in log records

class BACKUPFEAT : public Feature<BACKUPFEAT, BRPresMsg>, private IRunFeature {
 public:
  BACKUPFEAT();

  const char* GetRespGUID() override { return BRCommon::GetGUID(); }
  void InjectHOSTOPSObjToBL() override;
  int RequestToCompleteJobToFEATPOLICY() override {  // 2 also during a run
    return runs_.IsAtRest() ? Feature::RequestToCompleteJobToFEATPOLICY() : 2;
  }

 private:
  using Error = BRFeatMsg::Error;
  using Drive = BRFeatMsg::BASIC_DEVICE_INFO;
  using Pref = BRCommon::BACKUP_PREF;

  // Most commands fill their answer and say how it went.
  static Commands CommandTable();
  FeatureAnswer Refusal(const BRPresMsg*) override {
    return BRFeatMsg(BRFeatMsg::BR_RESP_NONE).ToStr();
  }

  // disk_info.cpp
  Error GetBRDiskInfo(const BRPresMsg& request, BRFeatMsg& answer);
  Error ListSources(BRFeatMsg::BASIC_DEVICE_INFO_LIST& drives);
  Error FindPref(ICPLDisk& disk, const BRPresMsg& request, BRFeatMsg& answer);
  bool ChangeTarget(ICPLDisk& disk, const Drive& drive, Pref& pref);
  PATH_INFO SetValidTarget(ICPLDisk& disk, const Drive& drive);
  std::vector<Pref> ChosenVolumes(ICPLDisk& disk, const std::string& serialNumber);
  Error FillAutoBackupDetailsForAllVol(ICPLDisk& disk, BRFeatMsg& answer);
  Error MeasureChosen(ICPLDisk& disk, BRFeatMsg& answer);
  Error GetBackupFoldersSizeInfo(ICPLDisk& disk, const std::string& serialNumber,
                                 const BRCommon::BACKUP_INFO& chosen,
                                 std::vector<BRFeatMsg::FOLDER_INFO>& folders);
  Error GetBKPFolderInfo(const BRPresMsg& request, BRFeatMsg& answer);

  // settings.cpp
  Error ApplyNoBackup(const BRPresMsg& request, BRFeatMsg& answer);
  Error ApplyBkpSettingsChangeInPref(const BRPresMsg& request, BRFeatMsg& answer);
  FeatureAnswer RequestPrefUpdateForAutoBkpCancel(const BRPresMsg& request);
  Error GetVolBookmark(const BRPresMsg& request, BRFeatMsg& answer);
  Error GetBackupPref(const BRPresMsg& request, BRFeatMsg& answer);
  bool Schedule(const std::string& serialNumber, const DeviceBackupInfo& backup);
  bool IsBesideSchedule(const BRPresMsg& request, const std::string& serialNumber);
  bool AddsToSchedule(ICPLDisk& disk, const std::string& serialNumber, Pref& order);
  bool HasAllOfSchedule(ICPLDisk& disk, const std::string& serialNumber, const Pref& order);
  bool StoreOrdered(const std::string& serialNumber, const Pref& order, bool isByHand);
  void ScheduleOrdered(const std::string& serialNumber, const DeviceBackupInfo& backup);
  void EnterLostSchedules();
  bool EndAutoBackup(const std::string& serialNumber);
  void OnAutoBackupDueCallback(const BKPScheduler::Drives& due);
  void ResetAutoBackupStatusInSVC(const std::string& serialNumber);
  void TellService(const char* command, const Json::Value& result);

  // run_commands.cpp
  Error DoBackup(const BRPresMsg& request, BRFeatMsg& answer);
  Error DoAutoBackup(const BRPresMsg& request, BRFeatMsg& answer);
  Error GetRestoreList(const BRPresMsg& request, BRFeatMsg& answer);
  Error DoRestore(const BRPresMsg& request, BRFeatMsg& answer);
  Error RequestStop(const BRPresMsg& request, BRFeatMsg& answer);

  // drive_records.cpp. A drive that isn't there has neither number nor record.
  std::optional<unsigned> DriveNumber(unsigned diskIndex);
  std::optional<std::string> SerialNumber(unsigned diskIndex);
  bool HasVolume(unsigned diskIndex, const std::string& device);
  bool FindVolume(ICPLDisk& disk, unsigned diskIndex, PATH_INFO& volume);
  std::vector<unsigned> OtherDrives(const std::vector<unsigned>& diskIndexes);

  // For runs.
  const ICPLManager& Platform() override { return *host_->GetCPLManager(); }
  void Push(const BRFeatMsg& answer, bool visible) override { Notify(answer.ToStr(), visible); }
  bool SetBasicDeviceInfo(unsigned diskIndex, Drive& drive) override;
  bool ScheduleNextBackup(const std::string& serialNumber, const DeviceBackupInfo& backup) override;
  void BackupEnded(const std::string& serialNumber) override;
  bool MakeRestoreList(unsigned diskIndex, unsigned restoreDiskIndex, RestoreMgr& restore,
                       std::vector<BRCommon::RESTORE_INFO>& folders) override;

  // The drive that was described last, and the volume whose backups were.
  struct {
    unsigned diskIndex = 255;
    std::string serialNumber;
    PATH_INFO target;
    std::vector<eMIME_TYPE> mimeTypes;
  } described_;

  const BRPrefMgr prefs_{};
  const BackupInfoFile schedule_{kModule};
  std::atomic<bool> stopsMeasuring_ = false;  // a stop came while another command counts files
  BKPScheduler scheduler_;
  BackupMgr runs_{*this};
};
