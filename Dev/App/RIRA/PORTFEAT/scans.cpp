// Devices that came are looked at, one after another, and announced.

#include "Dev/App/FeatCommon/loading.h"
#include "Dev/App/RIRA/PORTFEAT/desktop_application.h"
#include "Dev/App/RIRA/PORTFEAT/port_feat.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/boundary.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"
#include "mac/clock.h"

using std::chrono::milliseconds;

namespace {

std::string Text(const char* text) { return text ? text : ""; }

Loaded<ISILManager> LoadZORManager() {
  auto manager =
      LoadAsFeature<CreateManagerFunction>(kModule, __func__, "SILH", "CreateNew_ZOR_Manager");
  if (manager && manager->Init() == ZOR_OK) return manager;
  if (manager) TP_LOG(kModule, Failure, "Failed to init SILH");
  return {};
}

// The drive's security with its state. A drive that has just come may need a moment, and one whose
// state is unknown would pass for an open one. Null: it can't be asked.
Owned<ISIL_PortableSSD> SecurityOf(const ISILManager& manager, const ISILDevIndex& drive,
                                   const std::string& path) {
  constexpr int kAttempts = 3;
  const char* function = "ScanPortable";
  Owned<ISIL_PortableSSD> security;
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    if (attempt > 0) mac::Sleep(milliseconds(500));
    security = Make<ISIL_PortableSSD>(manager, drive);
    if (!security) return nullptr;
    if (security->Init(false) != 1) {
      TP_LOG_AS(function, kModule, Failure, "Failed Init, path: " << path);
      security = nullptr;
    } else if (security->CheckStatus() != 1) {
      TP_LOG_AS(function, kModule, Failure, "Failed to check status, path: " << path);
    } else {
      return security;
    }
  }
  return security && security->GetSAreaVersion() == 0 ? std::move(security) : nullptr;
}

}  // namespace

// What there is under a path.
struct PORTFEAT::Found {
  Owned<ISILDevIndexList> list;
  const ISILDevIndex* drive = nullptr;
  RIRACommon::DevInfo device;
  std::string manufacturer;

  // Empty when nothing is there, or it doesn't say what it is.
  static std::optional<Found> At(ISILManager& manager, const std::string& path);
};

void PORTFEAT::ScanThreadFn(DeviceFamily family) {
  if (!AtBoundary(kModule, __func__, [&] { ScanAll(family); })) list_.Stopped(family);
}

// Holds the scan lock to its end, so that only one scan works at a time.
void PORTFEAT::ScanAll(DeviceFamily family) {
  std::unique_lock scan(*host_->GetScanLock(), std::defer_lock);
  while (!scan.try_lock()) {
    if (ending_) return;
    mac::Sleep(milliseconds(10));
  }
  const auto manager = LoadZORManager();
  if (!manager) {
    list_.Stopped(family);
    TP_LOG(kModule, Failure, "Failed to load silh");
    return;
  }
  while (const auto path = list_.Next(family)) {
    if (ending_) return;
    AtBoundary(kModule, __func__, [&] {
      if (family == DeviceFamily::kPortable) return ScanPortable(*manager, *path);
      TP_LOG_AS("ScanThreadFn", kModule, Progress, "pop , path: " << *path);
      _ScanAndNotify(*manager, *path);
    });
  }
}

std::optional<PORTFEAT::Found> PORTFEAT::Found::At(ISILManager& manager, const std::string& path) {
  const char* function = "ScanThreadFn";
  Found found;
  found.list = HandedOut<ISILDevIndexList>(
      [&](ISILDevIndexList** out) { return manager.ScanWithPath(out, path.c_str()); });
  if (!found.list) {
    TP_LOG_AS(function, kModule, Failure, "Failed to scan, path: " << path);
    return std::nullopt;
  }
  if (found.list->GetDevIndex(&found.drive, 0) != ZOR_OK) {
    TP_LOG_AS(function, kModule, Failure, "Failed to get devIndex, idx: 0");
    return std::nullopt;
  }
  const auto info = found.drive ? Make<ISILDevInfo>(manager, *found.drive) : nullptr;
  if (!info || info->Execute() != 1) return std::nullopt;
  found.device = {Text(info->GetMN()), Text(info->GetSN()), path};
  found.manufacturer = Text(info->GetManufacturer());
  return found;
}

void PORTFEAT::ScanPortable(ISILManager& manager, const std::string& path) {
  auto found = Found::At(manager, path);
  if (!found) return;
  const auto security = SecurityOf(manager, *found->drive, path);
  if (!security) return;
  const RIRACommon::DevInfo device = found->device;
  if (!Announce(std::move(*found))) return;

  const int mode = security->GetMode();
  const bool isOpen = mode == ISIL_PortableSSD::eMode_SecurityOff;
  const bool isNew = mode == ISIL_PortableSSD::eMode_NotSetUp;
  const bool isLocked = mode == ISIL_PortableSSD::eMode_Locked;
  if (!IsRunningTalUI(*host_->GetCPLManager())) {
    const std::string drive = device.path + ";" + device.mn;
    if (isLocked) StartTalUI("/RIRA_UNLOCK_SEQ;" + drive);
    if (isNew) StartTalUI("/RIRA_INIT_SETUP_SEQ;" + drive);
  } else if (isLocked) {
    Notify(RIRAFeatMsg::DoUnlockSeq{device});
  } else if (isNew) {
    Notify(RIRAFeatMsg::DoInitSeq{device});
  } else if (isOpen || security->GetSAreaVersion() == 0) {
    Notify(RIRAFeatMsg::DoSecDisabledSeq{device});
  }
}

// A flash drive or memory card.
void PORTFEAT::_ScanAndNotify(ISILManager& manager, const std::string& path) {
  if (known_.Know(*host_, path)) return;
  auto found = Found::At(manager, path);
  if (!found || found->manufacturer != product::kMakerLower) return;
  const RIRACommon::DevInfo device = found->device;
  if (!Announce(std::move(*found))) return;
  if (IsRunningTalUI(*host_->GetCPLManager())) Notify(RIRAFeatMsg::DoSecDisabledSeq{device});
}

// False: it has left already, and nobody is to hear of it.
bool PORTFEAT::Announce(Found found) {
  const std::string serialNumber = found.device.sn;
  // The list needs its library, also when this scan's manager has gone.
  ScannedDevInfo scanned{std::move(found.device), {LoadedLibrary("SILH"), std::move(found.list)}};
  if (!list_.Announce(std::move(scanned))) return false;
  TellService(RIRAFeatMsg::DeviceArrivalSeq{serialNumber});
  return true;
}
