#include <algorithm>
#include <iterator>

#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/App/OVG/PROVFEAT/ovg_feat.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/BL/PROVLOGIC/space.h"
#include "Dev/CPL/volumes.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/error_text.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/json_utility.h"

namespace {

using JsonUtility::BytesOf;

constexpr wchar_t kModule[] = L"PROVFEAT";
constexpr ErrorText GetTalErrorCode{"T090PROVFEAT_MODULE_CODE1"};

const wchar_t* _GetPartitionType(ePARTITION_TYPE type) {
  constexpr const wchar_t* kTexts[] = {L"IFS",
                                       L"NTFS",
                                       L"exFAT",
                                       L"FAT32",
                                       L"FAT",
                                       L"RAW",
                                       L"Unknown",
                                       L"Unallocated",
                                       L"Free",
                                       L"HFS",
                                       L"Recovery Partition",
                                       L"EFI System Partition",
                                       L"Unsupported"};
  const bool known = type >= 0 && type < static_cast<int>(std::size(kTexts));
  return kTexts[known ? type : PARTITION_UNKNOWN];
}

// The sizes that a user can choose between, and where the drive stands.
void _SetOVGInformation(IPROVLOGIC& manager, OVGFeatMsgResult& result) {
  for (const PARTITION_INFO_& part : manager.GetPartitionInfoList()) {
    result.partitions.push_back({static_cast<uint32_t>(result.partitions.size()), part.startOffset,
                                 part.length, BytesOf(_GetPartitionType(part.type)),
                                 BytesOf(part.drivePath), BytesOf(part.driveLabel), part.isExtended,
                                 part.isTarget});
  }
  const UnusedSpace unused = UnusedSpaceIn(manager.GetPartitionInfoList());
  result.currentSize = static_cast<uint64_t>(unused.all);
  result.sizeExceptTarget = static_cast<uint64_t>(unused.exceptTarget);
  result.diskSize = manager.GetBytesOfDiskSize();

  constexpr uint32_t kMost = 50;
  const auto percentage = [&](int64_t size) {
    return static_cast<uint32_t>(_GetPercentageValue(size, result.diskSize));
  };
  const int64_t available = manager.GetAvailableOPSize();
  result.currentPercentage = percentage(unused.all);
  result.maximumPercentage = std::min(percentage(unused.exceptTarget + available), kMost);
  result.minimumPercentage =
      std::min(percentage(unused.exceptTarget) + 1, result.maximumPercentage);
}

}  // namespace

// What a run does with its drive.
struct OVGFeat::Kind {
  OVGPresMsg::Command command;
  const char* logged;
  int32_t mode;  // in the answer
  int32_t (*run)(IPROVLOGIC& manager, uint32_t disk, int64_t size);
};

const OVGFeat::Kind OVGFeat::kKinds[] = {
    {OVGPresMsg::kAnalyze, "scan", 50,
     [](IPROVLOGIC& manager, uint32_t disk, int64_t) { return manager.AnalyzeVolume(disk, true); }},
    {OVGPresMsg::kSet, "set", 100,
     [](IPROVLOGIC& manager, uint32_t disk, int64_t size) { return manager.SetOP(disk, size); }},
    {OVGPresMsg::kClear, "clear", 150,
     [](IPROVLOGIC& manager, uint32_t disk, int64_t) { return manager.ClearOP(disk); }},
    {OVGPresMsg::kAnalyzePlain, "clear", 200,
     [](IPROVLOGIC& manager, uint32_t disk, int64_t) {
       return manager.AnalyzeVolume(disk, false);
     }},
};

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<OVGFeat>(out, kModule);
}

int OVGFeat::ProcessCmd(const char* json) {
  if (AskToFEATPOLICY() != 1) {
    Push();
    return 1;
  }
  const Outcome outcome =
      AtBoundary(kModule, __func__, kRefused, [&] { return _ProcessCmdImp(json); });
  SendResponseToFEATMODULES();
  if (outcome != kStarted) Push();
  return outcome == kRefused ? 2 : 1;
}

OVGFeat::Outcome OVGFeat::_ProcessCmdImp(const char* json) {
  auto unreadable = [] {
    TP_LOG_AS("_ProcessCmdImp", kModule, Failure,
              "Failed to get Information, error code:" << GetTalErrorCode(104));
    return kRefused;
  };
  OVGPresMsg command;
  if (!command.Parse(json)) return unreadable();
  if (command.msgId == OVGPresMsg::kRelease) ReleaseManagers();
  const auto kind = std::find_if(std::begin(kKinds), std::end(kKinds),
                                 [&](const Kind& one) { return one.command == command.msgId; });
  if (kind == std::end(kKinds)) return kDone;

  OVGPresMsgRequest request;
  if (!request.Parse(command)) return unreadable();
  return Start(*kind, request) ? kStarted : kDone;
}

// False: the drive's last run goes on.
bool OVGFeat::Start(const Kind& kind, const OVGPresMsgRequest& request) {
  Drive& drive = drives_[request.diskIndex];
  if (drive.isRunning) {
    TP_LOG(kModule, Failure, "OVG runs already [DISK " << unsigned{request.diskIndex} << "]");
    return false;
  }
  drive.Join();
  if (std::exchange(drive.isReleased, false)) drive.manager.reset();
  drive.isRunning = true;
  try {
    drive.run = std::thread([=, &kind, &drive] {
      AtBoundary(kModule, "_ExecuteOVGThread", [&] { _ExecuteOVGThread(kind, drive, request); });
    });
  } catch (...) {
    drive.isRunning = false;
    throw;
  }
  return true;
}

// Those that run keep theirs until the next command.
void OVGFeat::ReleaseManagers() {
  for (auto row = drives_.begin(); row != drives_.end();) {
    row->second.isReleased = true;
    row = row->second.isRunning ? std::next(row) : drives_.erase(row);
  }
}

int OVGFeat::RequestToCompleteJobToFEATPOLICY() {
  const bool isAtRest = std::none_of(drives_.begin(), drives_.end(),
                                     [](const auto& row) { return row.second.isRunning.load(); });
  return isAtRest ? FeatCommonBaseObj::RequestToCompleteJobToFEATPOLICY() : 2;
}

// The user interface waits for an answer, whatever happens.
void OVGFeat::_ExecuteOVGThread(const Kind& kind, Drive& drive, const OVGPresMsgRequest& request) {
  OVGFeatMsg answer;
  OVGFeatMsgResult result;
  const bool done = AtBoundary(kModule, __func__,
                               [&] { _ExecuteOVGThreadImp(kind, drive, request, answer, result); });
  if (!done) {
    answer = {};
    result = {};
  }
  answer.deviceIndex = request.diskIndex;
  result.mode = kind.mode;
  TP_LOG(kModule, Info, "OVG completed, ret code: " << result.result);
  drive.isRunning = false;  // who hears the answer may order again
  Push(answer, result);
}

void OVGFeat::_ExecuteOVGThreadImp(const Kind& kind, Drive& drive, const OVGPresMsgRequest& request,
                                   OVGFeatMsg& answer, OVGFeatMsgResult& result) {
  const unsigned index = request.diskIndex;
  TP_LOG(kModule, Info, "OVG " << kind.logged << " requested [DISK " << index << "]");
  auto failed = [](const char* what, unsigned code) {
    TP_LOG_AS("_ExecuteOVGThreadImp", kModule, Failure,
              "Failed to get " << what << ", error code:" << GetTalErrorCode(code));
  };

  if (!drive.manager) {
    const auto create = library_.Find<CreateProvLogicFunction>("GetNewPROVLOGIC");
    if (create != nullptr) drive.manager = HandedOut<IPROVLOGIC>(create);
    if (!drive.manager) return failed("Information", 103);
    drive.manager->SetHOSTOPS(host_->GetCPLManager());
  }
  const Owned<IDIComm> record(host_->GetDIM()->GetNewDiskInfo_Common(index));
  if (!record) return failed("Message", 101);
  // The record may be older than the disk that has its number now.
  const auto whole = WholeDrive::At(*host_, index, WholeDrive::kAlsoTheSystems);
  const auto disk = whole ? whole->DiskNumber() : std::nullopt;
  if (!disk) return failed("Message", 101);

  result.result = kind.run(*drive.manager, *disk, static_cast<int64_t>(request.size));
  _SetOVGInformation(*drive.manager, result);
  answer.physicalNumber = *disk;
  answer.isDriveLocked = record->IsTCGLocked();
  const auto& volumes = record->GetVolumeInfoList();
  answer.isAnyOneVolumeLocked = std::any_of(
      volumes.begin(), volumes.end(),
      [](const IDIComm::VOLUME_INFO& volume) { return volume.encryptionState == CPLVOL_LOCKED; });
}

void OVGFeat::Push(OVGFeatMsg answer, const OVGFeatMsgResult& result) {
  result.Set(answer);
  PushMessageToFEATMODULES(GetRespGUID(), answer.ToString().c_str(), true);
}
