// "Better Performance" of a portable drive: a value that the host keeps for it. The drive has to
// come anew for it to count.

#include <cstdio>
#include <sstream>

#include "Dev/App/FeatCommon/portable_drives.h"
#include "Dev/App/PO/PERFFEAT/log.h"
#include "Dev/App/PO/PERFFEAT/perf_feat.h"
#include "Dev/CPL/disk.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/ProductData/maker.h"

namespace {

// An object of the platform layer; null, and logged, when there is none.
template <class Interface>
Owned<Interface> MakeFor(const char* function, const ICPLManager& platform, const char* failure) {
  auto object = Make<Interface>(platform);
  if (!object) TP_LOG_AS(function, kModule, Failure, failure);
  return object;
}

constexpr char kNoSystem[] = "CPL Manager failed to create ICPLSystem instance";
constexpr char kNoDisk[] = "CPL Manger failed to create ICPLDisk instance";

// "ven_f1d6": how the host writes ids of the PCI bus.
std::string Tag(const char* kind, unsigned short id) {
  char text[16];
  std::snprintf(text, sizeof text, "%s_%04x", kind, id);
  return text;
}

// The first three parts, each with a backslash behind it, of what follows the four characters of
// the host's prefix.
std::wstring FirstThree(const std::string& path) {
  std::istringstream parts(path.size() > 4 ? path.substr(4) : "");
  std::wstring instance;
  std::string part;
  for (int i = 0; i < 3 && (std::getline(parts, part, '#') || i == 0); ++i) {
    for (const unsigned char byte : part) instance += byte;
    instance += L'\\';
  }
  return instance;
}

Owned<IDIComm> RecordOf(const char* function, const IDIM& drives, uint8_t diskIndex) {
  Owned<IDIComm> drive(drives.GetNewDiskInfo_Common(diskIndex));
  if (!drive) {
    TP_LOG_AS(function, kModule, Failure,
              "Failed to get disk common object [" << unsigned{diskIndex} << "]");
  }
  return drive;
}

}  // namespace

// The name under which the host keeps the value.
std::wstring PERFFEAT::_GetDevPathForRIRABetterPerformance(const IDIComm& drive,
                                                           unsigned diskIndex) const {
  const char* const known = host_->GetDIM()->GetDevPath(diskIndex);
  std::string path = known ? known : "";
  const auto has = [&](const std::string& tag) { return path.find(tag) != std::string::npos; };
  if (has(Tag("ven", product::kPciVendor)) && has(Tag("dev", product::kNvmeControllerDevice))) {
    const auto disk = MakeFor<ICPLDisk>(__func__, *host_->GetCPLManager(), kNoDisk);
    if (disk) disk->GetSCSIDevInstancePath(drive.GetPhysicalDriveNumber(), &path);
  }
  return FirstThree(path);
}

POFeatMsg PERFFEAT::_EnableDisableRIRABetterPerformance(uint8_t diskIndex, bool enable) const {
  const char* const word = enable ? "enable" : "disable";
  TP_LOG(kModule, Info,
         "Better Performance " << word << " requested [DISK " << unsigned{diskIndex} << "]");
  POFeatMsg result;
  const auto system = MakeFor<ICPLSystem>(__func__, *host_->GetCPLManager(), kNoSystem);
  const auto drive = system ? RecordOf(__func__, *host_->GetDIM(), diskIndex) : nullptr;
  if (!drive) return result;
  if (!system->SetRIRABetterPerformanceState(_GetDevPathForRIRABetterPerformance(*drive, diskIndex),
                                             enable)) {
    TP_LOG(kModule, Failure, "Failed to set Better Performance value: " << enable);
    result.errType = POFeatMsg::kFailed;
    return result;
  }
  TP_LOG(kModule, Info, "Success to " << word << " Better Performance");
  result.errType = POFeatMsg::kNone;
  result.betterPerformanceOn = _ReadRIRABetterPerformanceStatus(diskIndex);
  if (drive->IsOsDisk()) {
    TP_LOG(kModule, Info, "OS Disk so skipping relink");
  } else if (Relink(diskIndex)) {
    TP_LOG(kModule, Progress, "Device Arrival success after " << word << " Better Performance");
  } else {
    TP_LOG(kModule, Info, "Device Arrival failed after " << word << " Better Performance");
  }
  return result;
}

// Whether the drive has come back.
bool PERFFEAT::Relink(uint8_t diskIndex) const {
  const auto owner = LoadRIRAManager(*host_, kModule);
  if (!owner) {
    TP_LOG_AS("_EnableDisableRIRABetterPerformance", kModule, Failure, "Failed to load module");
    return false;
  }
  owner->SetBlockRelinkEvent(IPSSD::eRelinkEvent_Performance);
  owner->Relink(diskIndex);
  const auto disk =
      MakeFor<ICPLDisk>("_GetIsDeviceArrivedAfterRelink", *host_->GetCPLManager(), kNoDisk);
  return disk && disk->IsDeviceArrivedAfterRelink(host_->GetDIM()->GetDevPath(diskIndex), 10);
}

bool PERFFEAT::_ReadRIRABetterPerformanceStatus(uint8_t diskIndex) const {
  const auto system = MakeFor<ICPLSystem>(__func__, *host_->GetCPLManager(), kNoSystem);
  const auto drive = system ? RecordOf(__func__, *host_->GetDIM(), diskIndex) : nullptr;
  return drive && system->ReadRIRABetterPerformanceState(
                      _GetDevPathForRIRABetterPerformance(*drive, diskIndex));
}

POFeatMsg PERFFEAT::_CheckRIRAVolumesAreInUse(uint8_t diskIndex) const {
  POFeatMsg answer(POFeatMsg::kVolumesInUse);
  const auto drive = Record(diskIndex);
  if (!drive) return answer;
  std::vector<std::wstring> volumes;
  for (const auto& volume : drive->GetVolumeInfoList()) volumes.push_back(volume.volumeLetter);
  if (volumes.empty()) return answer;
  const auto disk = MakeFor<ICPLDisk>(__func__, *host_->GetCPLManager(),
                                      "CPL Manager failed to create ICPL_Disk instance");
  answer.isVolumesInUse = disk && disk->CheckVolumesInUse(volumes);
  return answer;
}
