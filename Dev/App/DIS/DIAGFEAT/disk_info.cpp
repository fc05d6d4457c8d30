// What a user wants to know of a drive before he chooses a scan.

#include <algorithm>

#include "Dev/App/DIS/DIAGFEAT/diag_feat.h"
#include "Dev/App/DIS/DIAGFEAT/findings.h"
#include "Dev/App/DIS/DIAGFEAT/log.h"
#include "Dev/App/DIS/DIAGFEAT/volumes.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/BL/MODELRULES/model_rules.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/ProductData/model_names.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/versions.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"

namespace {

// Codes for the message: 1, 2 and 3 as below, and 0 for any other type, such as DIM_USB_NVME.
uint32_t InterfaceOf(eDIM_IntfType type) {
  return type == DIM_SATA ? 1 : type == DIM_NVME ? 2 : type == DIM_USB_SATA ? 3 : 0;
}

// Some NVMe drives are made for the maker's own driver.
DISFeatMsg::eDriver DriverOf(const IDIComm& drive, const IDINVMe* link) {
  constexpr char kOldest[] = "3.3";
  const std::string model = tp_strutils::LowerCase(drive.GetModelName());
  // The name is looked for in the lower-case model, so product::kDriverModel has to be in lower
  // case too.
  if (model.find(product::kDriverModel) == std::string::npos) return DISFeatMsg::kDriverFits;
  if (link == nullptr) return DISFeatMsg::kDriverMissing;
  const std::string driver = link->GetCtrlDescription(), version = link->GetDriverVersion();
  // The version needs at least two dots: "3.3.0" has them, while "3.3" has one and counts as
  // missing whatever its age.
  const bool isMakers = driver.find(product::kMaker) != std::string::npos &&
                        std::count(version.begin(), version.end(), '.') >= 2;
  return isMakers && !IsOlder(version, kOldest) ? DISFeatMsg::kDriverFits
                                                : DISFeatMsg::kDriverMissing;
}

// All scans that there are for the kind of drive, unless a rule is against it.
DISFeatMsg::DIS_SUPPORTED SupportedBy(const IDIComm& drive, eDIM_IntfType type) {
  const bool testsItself = type == DIM_SATA || type == DIM_USB_SATA;
  const bool isReadDirectly = testsItself || type == DIM_USB_NVME;
  // In the order short scan, full scan, short self-test, extended self-test, as in the return
  // below. DIM_NVME gets only the first, DIM_USB_NVME the first two, and both SATA types all four.
  const DISFeatMsg::DIS_SUPPORTED all{true, isReadDirectly, testsItself, testsItself};
  if (!drive.IsOrvendaRIRA()) return all;
  const auto rules = LoadObject<CreateModelRulesFunction>("MODELRULES", "CreateNew_ModelRule");
  // Without the rules the drive gets what its type allows, so a module that doesn't load takes no
  // scan away.
  if (!rules) {
    TP_LOG(kModule, Failure, L"Failed to load module, error code:" << GetTalErrorCode(109));
    return all;
  }
  const auto supports = [&](eDIS_Type kind) {
    return rules->GetDISSupportedMap(drive.GetModelName(), kind) != 0;
  };
  return {supports(eDIS_ShortScan), supports(eDIS_FullScan), supports(eDIS_ShortSelfTest),
          supports(eDIS_ExtendedSelfTest)};
}

}  // namespace

FeatureAnswer DIAGFEAT::DiskInfo(const DISPresMsg& command) {
  const unsigned disk = command.diskIndex;
  DISFeatMsg answer(DISFeatMsg::kDiskInfo);
  const auto drive = Record(disk);
  // Without a record the answer holds no details of the drive, not even its index.
  if (!drive) return answer.ToStr();

  DISFeatMsg::DIS_DISK_INFO& info = answer.diskInfo;
  info.model = drive->GetModelName();
  info.diskIndex = disk;
  info.capacity = drive->GetCapacity();
  info.maxLBA = drive->GetMaxLBA();
  info.sectorSize = drive->GetLogicalSectorSize();
  const eDIM_IntfType type = host_->GetDIM()->GetIntfTypeOfDev(disk);
  info.interface = InterfaceOf(type);
  if (type == DIM_NVME) {
    info.driver =
        DriverOf(*drive, Owned<IDINVMe>(host_->GetDIM()->GetNewDiskInfo_ExtNVMe(disk)).get());
  }
  info.supported = SupportedBy(*drive, type);
  const bool isAtWork = operations_.IsAtWork(disk);  // before: it may end, and leave findings
  TellFindings(disk, info);

  const auto platform = Make<ICPLDisk>(*host_->GetCPLManager());
  if (!platform) {
    TP_LOG(kModule, Failure,
           L"Instance of object creation failed, error code:" << GetTalErrorCode(111));
    answer.errType = DISFeatMsg::kFoundErrors;
    return answer.ToStr();
  }
  // While an operation works with the drive, or waits to, the answers of the last time are shown.
  // If there are none, the lookup below makes an entry with the defaults: not locked, times of 0
  // and an empty log.
  if (!isAtWork) Ask(disk);
  const Answers& answers = answers_[disk];
  info.isLocked = answers.isLocked || drive->GetRiraMode() == ISIL_PortableSSD::eMode_Locked;
  info.shortTestTime = answers.shortTestTime;
  info.extendedTestTime = answers.extendedTestTime;
  info.selfTestLog = answers.selfTestLog;
  // The volumes of a locked drive aren't looked at, so the three fields below keep their defaults.
  if (!info.isLocked) {
    // A file with changed blocks waits for its recovery.
    const bool mayWrite = !isAtWork && info.integrityCheckErrors.empty();
    // Needs the findings from TellFindings above: mayWrite is false while the drive is at work or
    // has changed blocks left from its short scan.
    const UsableVolumes volumes = FindVolume(*platform, drive->GetVolumeInfoList(), mayWrite);
    info.hasUsableVolume = volumes.areThere;
    info.hasEnoughSpace = !volumes.chosen.empty();
    info.areAllVolumesLocked = volumes.areAllLocked;
  }
  return answer.ToStr();
}

void DIAGFEAT::TellFindings(unsigned disk, DISFeatMsg::DIS_DISK_INFO& info) {
  // Copies the flags under the lock and lets go of it before the manager is called, so that
  // SetExecuted on the worker's thread needn't wait for that. A drive never scanned gets an entry
  // with both flags false.
  const Executed executed = [&] {
    const std::lock_guard lock(mutex_);
    return executed_[disk];
  }();
  std::vector<DIS_ExecResult> errors;
  info.isReadScanExecuted = executed.readScan;
  // Findings are told only for a scan that completed or paused. After one that failed or was
  // stopped, the lists stay empty.
  if (executed.readScan) {
    manager_->GetReadScanErrStatus(disk, errors);
    info.readScanErrors = ToMessage(errors);
  }
  info.isIntegrityCheckExecuted = executed.integrityCheck;
  if (executed.integrityCheck) {
    manager_->GetIntegrityCheckErrStatus(disk, errors);
    info.integrityCheckErrors = ToMessage(errors);
  }
}

void DIAGFEAT::Ask(unsigned disk) {
  // Empties the entry first, so that nothing remains from an earlier time, or from another drive
  // that had this number.
  Answers& answers = answers_[disk] = {};
  // IsDiskSecurityLocked takes no drive number, so it is asked only after RetrieveDiskInfo has
  // succeeded for this one. If that fails, the drive counts as not locked.
  answers.isLocked = manager_->RetrieveDiskInfo(disk) && manager_->IsDiskSecurityLocked();
  manager_->GetSelfTestExpTime(disk, answers.shortTestTime, answers.extendedTestTime);
  std::vector<DIS_SelfTestLog> log;
  manager_->GetSelfTestLogData(disk, log);
  answers.selfTestLog = ToMessage(log);
}
