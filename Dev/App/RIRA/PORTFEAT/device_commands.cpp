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

// Why portable drives leave the bus and come back. Nothing else is meant by it.
IPSSD::eRelinkEvent PORTFEAT::RelinkEvent(DeviceFamily family) const {
  const bool concerned = manager_ && family == DeviceFamily::kPortable;
  return concerned ? manager_->GetBlockedRelinkEvent() : IPSSD::eRelinkEvent_None;
}

FeatureAnswer PORTFEAT::ProcessCmdImp_DeviceArrived(RIRAPresMsg& request) {
  const auto path = PathIn<RIRAPresMsg::DeviceArrived>(__func__, request);
  if (!path) return FeatureAnswer::kRefused;
  const auto family = FamilyOf(*path);
  if (!family) return FeatureAnswer::kNoneNow;

  const IPSSD::eRelinkEvent event = RelinkEvent(*family);
  if (event != IPSSD::eRelinkEvent_None) manager_->SetBlockRelinkEvent(IPSSD::eRelinkEvent_None);
  // A reverted drive is a new one. One that was locked is told from others when it has been
  // scanned.
  const bool isNews = event == IPSSD::eRelinkEvent_None || event == IPSSD::eRelinkEvent_Revert ||
                      (event == IPSSD::eRelinkEvent_Lock && locked_.IsAwaited());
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

  const IPSSD::eRelinkEvent event = RelinkEvent(*family);
  if (event != IPSSD::eRelinkEvent_None && event != IPSSD::eRelinkEvent_Lock)
    return FeatureAnswer::kNoneNow;
  if (IsOrvendaKestan(*path)) {
    Notify(RIRAFeatMsg::DeviceLeft{{"", "", *path}});
    return FeatureAnswer::kNoneNow;
  }

  const Owned<IDIComm> known = known_.Left(*host_->GetDIM(), *path);
  const auto scanned = list_.Left(*path);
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
