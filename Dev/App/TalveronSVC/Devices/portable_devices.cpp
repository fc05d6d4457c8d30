/*
 * Turns what the registry reports into posts for the programs of the user. An arrival's text is
 * read once and kept in `gDevPathMap` under its entry ID, so that the same text can be posted when
 * the device ends. Both callbacks empty the iterator before they post anything, and both tell of
 * departures through `PostRemoved`.
 */
#include "Dev/App/TalveronSVC/Devices/portable_devices.h"

#include <optional>
#include <utility>
#include <vector>

#include "Dev/App/TalveronSVC/Devices/device_text.h"
#include "Dev/Foun/logger.h"
#include "mac/notifications.h"
#include "mac/process.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVCNotificationController";
constexpr char kDesktopApplication[] = "OrvendaTalveron";
constexpr int kAllWindowsIgnoringOthers = 3;

bool isMainAppLaunched() { return mac::FindProgram(kDesktopApplication).has_value(); }

void ActivateDesktopApplication() {
  for (const mac::NSRunningApplication& application : mac::runningApplications()) {
    if (mac::proc_name(application.processIdentifier) != kDesktopApplication) continue;
    application.activateWithOptions(kAllWindowsIgnoringOthers);
    return;
  }
}

void Post(const char* name, std::optional<std::string> deviceText) {
  mac::NSDistributedNotificationCenter::defaultCenter().postNotificationName(name,
                                                                             std::move(deviceText));
}

void PostRemoved(const std::vector<std::string>& deviceTexts) {
  // The texts are already out of the map by now, or blanked in it, so departures skipped here are
  // not told later.
  if (deviceTexts.empty() || !isMainAppLaunched()) return;
  ActivateDesktopApplication();
  for (const std::string& text : deviceTexts) Post("OrvendaDeviceRemoved", text);
}

bool IsThere(std::uint64_t entry) {
  return static_cast<bool>(mac::IOServiceGetMatchingService(mac::IORegistryEntryIDMatching(entry)));
}

}  // namespace

void PortableDevices::notifyConnection(mac::io_iterator_t& arrived) {
  TP_LOG(kModule, Info, "TAL_SVC_MONITOR notifyConnection Start");
  std::map<std::uint64_t, std::string> devices;
  std::vector<std::string> texts;
  while (const auto device = mac::IOIteratorNext(arrived)) {
    const std::string text = TextOfArrived(device);
    // One that has left before anybody heard of it leaves in silence.
    if (text.empty() && mac::IORegistryEntryInPlane(device)) continue;
    // An empty text is stored on purpose: the device's end then finds its entry and stays silent.
    // A device still in the plane without a text is not stored, so its end asks `TextOfRemoved`
    // instead.
    devices[mac::IORegistryEntryGetRegistryEntryID(device)] = text;
    if (!text.empty()) texts.push_back(text);
  }
  // This must precede the merge. A new device that has already gone would otherwise have its
  // removal posted ahead of its arrival.
  TellOfThoseThatHaveLeft();
  gDevPathMap.merge(devices);

  if (isMainAppLaunched()) ActivateDesktopApplication();
  for (const std::string& text : texts) Post("OrvendaDeviceConnected", text);
  // If no arrival had a text, one post without any still says that something has come.
  if (texts.empty()) Post("OrvendaDeviceConnected", std::nullopt);
  TP_LOG(kModule, Info, "TAL_SVC_MONITOR notifyConnection End");
}

// The registry reports their ends later than what has arrived since.
void PortableDevices::TellOfThoseThatHaveLeft() {
  std::vector<std::string> left;
  for (auto& [entry, text] : gDevPathMap) {
    // The entry stays with an empty text, so the registry's later report finds it and does not
    // post the removal twice.
    if (!text.empty() && !IsThere(entry)) left.push_back(std::exchange(text, ""));
  }
  PostRemoved(left);
}

void PortableDevices::notifyDisconnection(mac::io_iterator_t& removed) {
  TP_LOG(kModule, Info, "TAL_SVC_MONITOR notifyDisconnection Start");
  std::vector<std::string> texts;
  while (const auto device = mac::IOIteratorNext(removed)) {
    const std::uint64_t entry = mac::IORegistryEntryGetRegistryEntryID(device);
    if (entry == 0) continue;
    // `extract` also removes the entry, so the map doesn't grow with devices that have ended.
    const auto known = gDevPathMap.extract(entry);
    const std::string text = known ? known.mapped() : TextOfRemoved(device);
    if (!text.empty()) texts.push_back(text);
  }
  PostRemoved(texts);
  TP_LOG(kModule, Info, "TAL_SVC_MONITOR notifyDisconnection End");
}
