// Over-provisioning as the modes know it: it is on or off, and on means a tenth of the disk.

#include <algorithm>

#include "Dev/App/PO/PERFFEAT/log.h"
#include "Dev/App/PO/PERFFEAT/perf_feat.h"
#include "Dev/BL/PROVLOGIC/space.h"
#include "Dev/CPL/disk.h"

namespace {

enum Reason : int32_t { kMissing = 0, kLocked = -12 };

// The percentage that the drive has; 0 when that is only what partitions happen to leave.
uint32_t CurrentIn(const UnusedSpace& space, int64_t disk) {
  const auto all = static_cast<uint32_t>(_GetPercentageValue(space.all, disk));
  const auto least = static_cast<uint32_t>(_GetPercentageValue(space.exceptTarget, disk) + 1);
  return least <= all ? all : 0;
}

// A tenth of the disk, or what can be had. None: too little.
std::optional<int64_t> AmountToSet(IPROVLOGIC& logic) {
  const int64_t disk = logic.GetBytesOfDiskSize(), available = logic.GetAvailableOPSize();
  const int64_t unused = UnusedSpaceIn(logic.GetPartitionInfoList()).exceptTarget;
  if (_GetPercentageValue(unused + available, disk) < 2) return {};
  return std::min(disk / 10, available);
}

Loaded<IPROVLOGIC> Logic(IFeatCommonObjs& host) {
  auto logic = LoadObject<CreateProvLogicFunction>("PROVLOGIC", "GetNewPROVLOGIC");
  if (logic) logic->SetHOSTOPS(host.GetCPLManager());
  return logic;
}

}  // namespace

bool PERFFEAT::CalculateOP(unsigned diskIndex, uint32_t& current, int32_t& reason) const {
  TP_LOG(kModule, Info, "Calculate Over Provisioning started [DISK " << diskIndex << "]");
  reason = kMissing;
  const bool done = _CalculateOP(diskIndex, current, reason);
  TP_LOG(kModule, Info, (done ? "Success" : "Failed") << " to calculate Over Provisioning");
  return done;
}

bool PERFFEAT::_CalculateOP(unsigned diskIndex, uint32_t& current, int32_t& reason) const {
  const auto logic = Logic(*host_);
  const auto drive = Record(diskIndex);
  const auto number = DiskNumber(diskIndex);
  if (!logic || !drive || !number) return false;
  reason = logic->AnalyzeVolume(*number, false);
  if (reason != PROVLOGIC_OK) return false;

  const auto platform = Make<ICPLDisk>(*host_->GetCPLManager());
  if (!platform) {
    TP_LOG_AS("CalculateOP", kModule, Failure, "CPL Manager failed to create ICPL_Disk instance");
    reason = kMissing;
    return false;
  }
  const std::vector<PARTITION_INFO_>& partitions = logic->GetPartitionInfoList();
  if (std::any_of(partitions.begin(), partitions.end(), [&](const PARTITION_INFO_& part) {
        return !part.drivePath.empty() && platform->IsVolumeLocked(part.drivePath);
      })) {
    reason = kLocked;
    return false;
  }

  const int64_t disk = logic->GetBytesOfDiskSize();
  const int64_t free = disk - static_cast<int64_t>(drive->GetTotalVolumeUsedCapacity());
  current = CurrentIn(UnusedSpaceIn(partitions), disk);
  if (_GetPercentageValue(free, disk) == 0) reason = kNoFreeSpace;
  return true;
}

int32_t PERFFEAT::OPSet(unsigned diskIndex) const {
  TP_LOG(kModule, Info, "Set Over Provisioning started [DISK " << diskIndex << "]");
  const int32_t result = ChangeOP(diskIndex, [](IPROVLOGIC& logic, unsigned disk) {
    if (logic.AnalyzeVolume(disk, true) != PROVLOGIC_OK) return int32_t{kMissing};
    const auto amount = AmountToSet(logic);
    return amount ? logic.SetOP(disk, *amount) : int32_t{kMissing};
  });
  TP_LOG(kModule, Info, "Set Over Provisioning completed, err code: " << result);
  return result;
}

int32_t PERFFEAT::OPClear(unsigned diskIndex) const {
  TP_LOG(kModule, Info, "Clear Over Provisioning started [DISK " << diskIndex << "]");
  const int32_t result = ChangeOP(diskIndex, [](IPROVLOGIC& logic, unsigned disk) {
    const int32_t analysis = logic.AnalyzeVolume(disk, true);
    return analysis == PROVLOGIC_OK ? logic.ClearOP(disk) : analysis;
  });
  TP_LOG(kModule, Info, "Clear Over Provisioning completed, err code: " << result);
  return result;
}

int32_t PERFFEAT::ChangeOP(unsigned diskIndex,
                           const std::function<int32_t(IPROVLOGIC&, unsigned disk)>& change) const {
  const auto logic = Logic(*host_);
  const auto disk = DiskNumber(diskIndex);
  return logic && disk ? change(*logic, *disk) : int32_t{kMissing};
}
