// Devices that come and go, as the service tells of them.

#include "Dev/App/RIRA/PORTFEAT/port_feat.h"
#include "Dev/Foun/boundary.h"

namespace {

// The text by which the service knows the device, in small letters. None: the command has none.
template <class Parameters>
std::optional<std::string> PathIn(const char* function, RIRAPresMsg& request) {
  Parameters device;
  if (request.GetParam(device)) return tp_strutils::LowerCase(device.devPath);
  TP_LOG_AS(function, kModule, Failure, "Invalid parameter");
  return std::nullopt;
}

bool IsTheMakers(const IDIComm& drive) {
  return drive.IsOrvendaRIRA() || drive.isOrvendaUFD() || drive.isOrvendaSDC() ||
         drive.isOrvendaSDXCNVMe();
}

}  // namespace

// Portable drives also leave the bus and come back at a command.
bool PORTFEAT::IsNews(DeviceFamily family, IPSSD::eDeviceEvent event,
                      const std::string& path) const {
  return !manager_ || family != DeviceFamily::kPortable || manager_->IsNews(event, path);
}

FeatureAnswer PORTFEAT::ProcessCmdImp_DeviceArrived(RIRAPresMsg& request) {
  const auto path = PathIn<RIRAPresMsg::DeviceArrived>(__func__, request);
  if (!path) return FeatureAnswer::kRefused;
  const auto family = FamilyOf(*path);
  if (!family) return FeatureAnswer::kNoneNow;

  known_.Arrived(*host_, *path);
  const bool isNews = IsNews(*family, IPSSD::eDeviceEvent_Arrived, *path);
  if (isNews && list_.Arrived(*family, *path)) StartScan(*family);
  return FeatureAnswer::kNoneNow;
}

// The family's thread before this one has nothing left to do but to end.
void PORTFEAT::StartScan(DeviceFamily family) {
  const bool started = AtBoundary(kModule, "ProcessCmdImp_DeviceArrived", [&] {
    std::thread& scan = scans_[static_cast<size_t>(family)];
    if (scan.joinable()) scan.join();
    scan = std::thread([this, family] { ScanThreadFn(family); });
  });
  if (!started) list_.Stopped(family);
}

FeatureAnswer PORTFEAT::ProcessCmdImp_DeviceLeft(RIRAPresMsg& request) {
  const auto path = PathIn<RIRAPresMsg::DeviceLeft>(__func__, request);
  if (!path) return FeatureAnswer::kRefused;
  const auto family = FamilyOf(*path);
  if (!family) return FeatureAnswer::kNoneNow;

  const bool isNews = IsNews(*family, IPSSD::eDeviceEvent_Left, *path);
  if (IsOrvendaKestan(*path)) {
    if (isNews) Notify(RIRAFeatMsg::DeviceLeft{{"", "", *path}});
    return FeatureAnswer::kNoneNow;
  }

  const auto scanned = list_.Left(*path);
  if (!isNews) return FeatureAnswer::kNoneNow;
  const Owned<IDIComm> known = RecordOf(*family, *path);
  RIRACommon::DevInfo device{"", "", *path};
  if (scanned) {
    device = scanned->device;
  } else if (known && IsTheMakers(*known)) {
    device.mn = known->GetModelName();
    device.sn = known->GetSerialNo();
  } else {
    return FeatureAnswer::kNoneNow;
  }
  Notify(RIRAFeatMsg::DeviceLeft{device});
  if (scanned) TellService(RIRAFeatMsg::DeviceLeftSeq{device.sn});
  return FeatureAnswer::kNoneNow;
}

// Of a device that has left. One that was locked is in its place again, under another path.
Owned<IDIComm> PORTFEAT::RecordOf(DeviceFamily family, const std::string& path) {
  if (!manager_ || family != DeviceFamily::kPortable) return known_.Left(*host_, path);
  manager_->SetZOR(host_->GetZORManager(), host_->GetDevIndexList());
  const auto disk = manager_->FindDisk(path);
  return Owned<IDIComm>(disk ? host_->GetDIM()->GetNewDiskInfo_Common(*disk) : nullptr);
}
