// Portable drives that come and go, as the feature for them hears of it.

#include "Dev/App/RIRA/PSSDC/rira_pres_msg.h"
#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/App/TalveronSVC/talsvc.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/boundary.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVC";
constexpr const char* kPortableDrives = product::FeatureId("RIRA");

template <class Event>
std::string Message(const std::string& devicePath) {
  RIRAPresMsg message;
  message.SetParam(Event{devicePath});
  return message.ToStr();
}

void Tell(IUIManager* uiManager, const std::string& message) {
  if (uiManager != nullptr) uiManager->SendP2FMessage(kPortableDrives, message.c_str());
}

}  // namespace

bool TalSVC::IsThunderboltCandidate(const std::wstring& deviceText) {
  const std::string text = tp_strutils::LowerCase(tp_strutils::WideToUTF8(deviceText));
  return text.find("ven_nvme") != std::string::npos &&
         text.find("prod_orvenda_portable") != std::string::npos;
}

void TalSVC::DeviceArrived(const wchar_t* deviceText) {
  AtBoundary(kModule, __func__, [&] {
    const std::string device = tp_strutils::WideToUTF8(deviceText);
    const std::string message = Message<RIRAPresMsg::DeviceArrived>(DevicePath(deviceText));
    if (MayAnnounce()) return Tell(UIManager(), message);

    arrivals_.Hold(device, message);
    // The operation may have ended in between, and then nobody looks for this message again.
    if (!MayAnnounce()) return;
    if (const auto held = arrivals_.Take(device)) Tell(UIManager(), *held);
  });
}

void TalSVC::DeviceLeft(const wchar_t* deviceText) {
  AtBoundary(kModule, __func__, [&] {
    const std::string device = tp_strutils::WideToUTF8(deviceText);
    const std::string message = Message<RIRAPresMsg::DeviceLeft>(device);
    arrivals_.Take(device);
    Tell(UIManager(), message);
    if (!MayAnnounce()) departures_.Hold(device, message);
    if (MayAnnounce()) departures_.Take(device);  // it may have ended in between
  });
}

// A revert relinks its drive, and the feature waits for that.
bool TalSVC::MayAnnounce() const {
  IUIManager* const uiManager = UIManager();
  return uiManager != nullptr &&
         (!uiManager->CheckOperationInprogress() || uiManager->CheckPSIDRevertInprogress());
}

// A scan may have found a drive before it left, and lists it now.
void TalSVC::RepeatHeldDepartures(IUIManager& uiManager) {
  for (const auto& [device, message] : departures_.TakeAll()) Tell(&uiManager, message);
}

void TalSVC::AnnounceHeldArrivals(IUIManager& uiManager) {
  for (const auto& [device, message] : arrivals_.TakeAll()) {
    if (uiManager.PingDevice(device)) Tell(&uiManager, message);
  }
}

// A drive on Thunderbolt arrives under its parent's path, which on this platform is the device text
// itself.
std::string TalSVC::DevicePath(const std::wstring& deviceText) const {
  const std::string device = tp_strutils::WideToUTF8(deviceText);
  if (!IsThunderboltCandidate(deviceText)) return device;
  const ICPLManager* const platform = loaded_;
  const auto disk = platform ? Make<ICPLDisk>(*platform) : nullptr;
  if (!disk) {
    TP_LOG_AS("DeviceArrived", kModule, Failure,
              "Instance of object creation failed, Error code:" << GetTalErrorCode(104));
    return device;
  }
  std::wstring parent;
  const bool found = disk->FindDiskParentPath(deviceText.c_str(), parent);
  return found ? tp_strutils::WideToUTF8(parent) : device;
}
