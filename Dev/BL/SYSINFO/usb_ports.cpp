/*
 * Asks the profiler about the USB buses twice, for two purposes. The XML report is only searched
 * for bus names, which yields the fastest speed; the JSON report is taken apart into one list
 * entry for each bus. The speed is kept for the whole process, and a flag marks a listing in
 * progress, so that `SystemMaxUSBSpeed` can wait on another thread for its result.
 */
#include "Dev/BL/SYSINFO/usb_ports.h"

#include <atomic>
#include <string>

#include "Dev/BL/SYSINFO/link_records.h"
#include "Dev/BL/SYSINFO/system_reports.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"

namespace {

std::atomic<bool> s_USBInfoThreadRunning{false};
std::atomic<uint32_t> s_systemMaxUSBSpeed{kUsbUnknown};

// Which of them lists the buses depends on the version of the operating system.
constexpr const char* kDataTypes[] = {"SPUSBHostDataType", "SPUSBDataType"};

struct BusVersion {
  const char* names[2];
  const char* text;
  eUSBSpeed speed;
};
// USB 1.0 has no speed code of its own: its 0 never exceeds the stored speed, so that row serves
// the text alone.
constexpr BusVersion kBusVersions[] = {
    {{"USB31Bus", "USB 3.1 Bus"}, " USB 3.1", kUsb31},
    {{"USB30Bus", "USB 3.0 Bus"}, " USB 3.0", kUsb30},
    {{"USB20Bus", "USB 2.0 Bus"}, " USB 2.0", kUsb20},
    {{"USB11Bus", "USB 1.1 Bus"}, " USB 1.1", kUsb11},
    {{"USB10Bus", "USB 1.0 Bus"}, " USB 1.0", kUsbUnknown},
};

bool Names(const std::string& text, const BusVersion& version) {
  return text.find(version.names[0]) != std::string::npos ||
         text.find(version.names[1]) != std::string::npos;
}

std::string VersionText(const std::string& busName) {
  for (const BusVersion& version : kBusVersions) {
    if (Names(busName, version)) return version.text;
  }
  return "";
}

void _GetMaxSpeed() {
  for (const char* type : kDataTypes) {
    const std::string report = SysInfoParser::ExecuteCommand({type, "-xml"});
    if (report.find("_items") == std::string::npos) continue;
    for (const BusVersion& version : kBusVersions) {
      // The stored speed only rises, across both data types and later listings: after 5 has been
      // seen, a report with only USB 3.0 buses (4) changes nothing.
      if (version.speed > s_systemMaxUSBSpeed && Names(report, version))
        s_systemMaxUSBSpeed = version.speed;
    }
  }
}

void ListBuses(const char* type, std::vector<USB_CONTROLLER>* buses) {
  const auto report = ParseJson(SysInfoParser::ExecuteCommand({type, "-json"}));
  if (!report) return;
  // A report without this type gives a null value here, and the loop has no rounds.
  for (const Json::Value& bus : (*report)[type]) {
    std::string name = bus["host_controller"].asString();
    if (name.empty()) name = bus["Driver"].asString();
    buses->push_back({name + VersionText(bus["_name"].asString()), "Apple"});
  }
}

// While it lives, whoever wants to know the fastest bus waits.
struct Running {
  // Cleared by the destructor, so the waiting threads go on even when the listing ends in an
  // exception.
  Running() { s_USBInfoThreadRunning = true; }
  ~Running() { s_USBInfoThreadRunning = false; }
};

}  // namespace

void _GetUsbInfo(std::vector<USB_CONTROLLER>* buses) {
  const Running running;
  try {
    // Comes before the JSON, so that a report of unexpected shape can't cost the speed.
    _GetMaxSpeed();
    for (const char* type : kDataTypes) {
      // The second type is asked only when the first has listed nothing, so no bus is listed
      // twice.
      if (buses->empty()) ListBuses(type, buses);
    }
  } catch (const Json::Exception&) {
    TP_LOG(L"SYSINFO", Failure, L"Unexpected JSON exception");
  } catch (const std::exception& error) {
    TP_LOG(L"SYSINFO", Failure, L"Unexpected exception, what: " << error.what());
  }
}

uint32_t SystemMaxUSBSpeed() {
  while (s_USBInfoThreadRunning) OSAL::SystemUtilsImplMac::Sleep(1000);
  return s_systemMaxUSBSpeed;
}
