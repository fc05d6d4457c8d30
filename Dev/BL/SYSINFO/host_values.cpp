/*
 * Reads most of the host record's values from kernel settings, the platform's registry entry and
 * system interfaces for graphics, sound, network and power. Each public function fills its own
 * part of the record and calls none of the others, so their order doesn't matter. Most leave a
 * member alone when its source has no answer; GetVenInfo instead empties the texts it can't find.
 * Lists are either cleared first or built aside and then swapped in.
 */
#include "Dev/BL/SYSINFO/host_values.h"

#include <string>
#include <unordered_map>
#include <utility>

#include "Dev/BL/SYSINFO/number_text.h"
#include "Dev/BL/SYSINFO/platform_entry.h"
#include "Dev/BL/SYSINFO/program_text.h"
#include "Dev/Foun/logger.h"
#include "mac/host.h"
#include "mac/network.h"
#include "mac/process.h"

namespace {

constexpr wchar_t kModule[] = L"SYSINFO";

// Takes the value over, unless the system doesn't know it.
template <class T>
bool Read(const std::string& name, T& value) {
  // The result tells whether the setting exists, so callers can preset a fallback in `value` and
  // still notice a failure.
  const auto read = mac::sysctlbyname<T>(name);
  if (read) value = *read;
  return read.has_value();
}

// 2600000000 hertz become "2.600 GHz". An unknown clock leaves `text` alone.
bool ReadClock(const std::string& name, std::string& text) {
  uint64_t hertz = 0;
  if (!Read(name, hertz)) return false;
  text = Formatted("%.3f GHz", hertz / 1e9);
  return true;
}

void ReadSize(const std::string& name, std::string& text) {
  uint32_t bytes = 0;
  if (Read(name, bytes)) text = std::to_string(bytes);
}

struct ProcessorType {
  int32_t type;  // the platform's number
  const char* name;
  int32_t dataWidth;
};
// Or-ed onto the base number of a processor family: 12 is ARM, and 12 | 0x01000000 = 16777228 is
// ARM64.
constexpr int32_t k64Bit = 0x01000000;
constexpr ProcessorType kProcessorTypes[] = {
    {7, "x86", 32},
    {12, "ARM", 32},
    {7 | k64Bit, "x86-64", 64},
    {12 | k64Bit, "ARM64", 64},
};

// Packs four characters into a number, the first in the highest byte: "usb " gives 0x75736220. The
// array has five places because of the closing zero. The cast keeps characters above 0x7F from
// spreading their sign over the other bytes.
constexpr uint32_t Code(const char (&text)[5]) {
  uint32_t code = 0;
  for (int i = 0; i < 4; ++i) code = code << 8 | static_cast<unsigned char>(text[i]);
  return code;
}
// Codes have exactly four characters, so shorter names are filled up with a space, which is part
// of the key.
const std::unordered_map<uint32_t, const char*> kTransports = {
    {0, "Unknown"},
    {Code("1394"), "FireWire"},
    {Code("airp"), "AirPlay"},
    {Code("blea"), "Bluetooth LE"},
    {Code("bltn"), "Built In"},
    {Code("blue"), "Bluetooth"},
    {Code("dprt"), "Display Port"},
    {Code("eavb"), "AVB"},
    {Code("grup"), "Aggregate"},
    {Code("hdmi"), "HDMI"},
    {Code("pci "), "PCI"},
    {Code("thun"), "Thunderbolt"},
    {Code("usb "), "USB"},
    {Code("virt"), "Virtual"},
};

// Keeps an empty value of a later device from wiping out what an earlier one told.
void TakeKnown(const std::string& value, std::string& text) {
  if (!value.empty()) text = value;
}

// By the interface's name; the first one listed counts.
std::unordered_map<std::string, std::string> getInterfaceTypes() {
  std::unordered_map<std::string, std::string> types;
  for (const auto& interface : mac::SCNetworkInterfaceCopyAll())
    types.emplace(interface.bsdName, interface.type);
  return types;
}

// Asks `ipconfig` what the interface was told by its DHCP server; empty when it wasn't.
std::string runCommand(const std::string& interface, const std::string& option) {
  // Starts a program on each call, and GetNetInfo calls this three times for each address. A
  // program that gives no text counts as an empty answer.
  std::string answer =
      ProgramText("/usr/sbin/ipconfig", {"getoption", interface, option}).value_or("");
  return tp_strutils::TrimStr(answer);
}

}  // namespace

void GetProcessorInfo(PROCESSOR_INFO* processor) {
  if (!Read("machdep.cpu.brand_string", processor->name))
    TP_LOG(kModule, Failure, L"Query for Processor Brand failed.");
  // The two clock members are filled from one query, so they can't differ.
  if (ReadClock("hw.cpufrequency", processor->currentClockSpeed))
    processor->frequency = processor->currentClockSpeed;
  else
    TP_LOG(kModule, Failure, L"Query for Processor Frequency failed.");
  Read("machdep.cpu.core_count", processor->coreCount);
  ReadClock("hw.cpufrequency_max", processor->maxClockSpeed);
  ReadClock("hw.busfrequency", processor->externalClock);

  int32_t type = 0;
  if (!Read("hw.cputype", type)) return;
  // The bare number is the fallback for types that aren't in the table: 18 would stay "18" with a
  // width of 0, while 16777223 becomes "x86-64" with 64.
  processor->processorType = std::to_string(type);
  processor->dataWidth = 0;
  for (const ProcessorType& known : kProcessorTypes) {
    if (known.type != type) continue;
    processor->processorType = known.name;
    processor->dataWidth = known.dataWidth;
  }
}

void GetDispAndDesktopInfo(std::vector<DISP_INFO>* displays, DESKTOP* desktop) {
  std::vector<DISP_INFO> found;
  for (const mac::MTLDevice& device : mac::MTLCopyAllDevices()) {
    DISP_INFO display;
    display.chipset = display.caption = display.description = device.name;
    // Divides by 1024 * 1024, so 1610612736 bytes give "1536.000 MB".
    display.memorySize = Formatted("%.3f MB", device.recommendedMaxWorkingSetSize / 1048576.0);
    // Removable is asked first, so a removable device is "External" even if it also counts as
    // low-power.
    display.kind = device.isRemovable ? "External" : device.isLowPower ? "Internal" : "Discrete";
    display.registryId = device.registryID;
    found.push_back(std::move(display));
  }
  *displays = std::move(found);

  const mac::NSScreen screen = mac::mainScreen();
  desktop->refreshRate = Formatted("%f Hz", screen.refreshRate);
  desktop->colorDepth = std::to_string(screen.bitsPerPixel) + "-bit";
  desktop->colorComponents = std::to_string(screen.colorComponents);
  desktop->resolution = std::to_string(screen.width) + "x" + std::to_string(screen.height);
}

void GetSoundInfo(SOUND_DEVICE_INFO* sound) {
  const auto devices = mac::AudioDevices();
  if (!devices) return;
  // The record has room for one: of each value the last device that has it.
  for (const mac::AudioDevice& device : *devices) {
    TakeKnown(device.name, sound->name);
    TakeKnown(device.manufacturer, sound->manufacturer);
    TakeKnown(device.uid, sound->deviceUid);
    // Taken from each device without a check, so it ends as the last device's number, even where
    // the name came from an earlier one.
    sound->deviceId = std::to_string(device.id);
    const auto transport = kTransports.find(device.transport);
    // An unknown code keeps the transport found before.
    if (transport != kTransports.end()) sound->transport = transport->second;
    // One device with a stream in either direction is enough; later ones without streams don't
    // take it back.
    if (device.inputStreams > 0 || device.outputStreams > 0) sound->deviceClass = "MEDIA";
  }
}

void GetNetInfo(std::vector<NETWORK_INFO>* networks) {
  const auto addresses = mac::getifaddrs();
  // Without the list of addresses the earlier networks stay in place.
  if (!addresses) return;
  auto types = getInterfaceTypes();
  std::vector<NETWORK_INFO> found;
  for (const mac::InterfaceAddress& address : *addresses) {
    // Leaves out interfaces that are down, the loopback, and entries without an address.
    if (!address.up || address.loopback || address.address.empty()) continue;
    NETWORK_INFO network;
    network.name = address.name;
    // Takes the type out and leaves an empty text behind, so if en0 has two addresses only its
    // first record is described. That is why `types` can't be const. For an interface that isn't
    // listed, the lookup adds an empty entry.
    network.description = std::exchange(types[address.name], "");
    network.macAddress = address.mac;
    network.subnetMasks = {address.netmask};
    // The list gets one element even when the answer is empty, so readers can't go by its size.
    network.gateways = {runCommand(address.name, "router")};
    network.dhcpServer = runCommand(address.name, "server_identifier");
    network.dnsServers = {runCommand(address.name, "domain_name_server")};
    network.ipAddresses = {address.address};
    found.push_back(std::move(network));
  }
  *networks = std::move(found);
}

void GetCacheInfo(std::vector<CACHE>* caches) {
  caches->clear();
  uint32_t levels = 0;
  // Stays 0 when the kernel doesn't know the setting, and the list of caches is then empty.
  Read("hw.nperflevels", levels);
  for (uint32_t i = 0; i < levels; ++i) {
    // Prefix of the settings for this level; for level 1 the second cache is read from
    // "hw.perflevel1.l2cachesize". A size that isn't known stays empty, but the level is still
    // listed.
    const std::string level = "hw.perflevel" + std::to_string(i);
    CACHE cache;
    cache.name = "Performance Cache Level " + std::to_string(i);
    ReadSize(level + ".l1dcachesize", cache.l1DataSize);
    ReadSize(level + ".l1icachesize", cache.l1InstructionSize);
    ReadSize(level + ".l2cachesize", cache.l2Size);
    ReadSize(level + ".l3cachesize", cache.l3Size);
    caches->push_back(std::move(cache));
  }
}

void GetVenInfo(DMI_INFO* identity, COMPUTER* computer) {
  identity->systemManufacturer = PlatformText("manufacturer").value_or("");
  identity->systemProduct = PlatformText("model").value_or("");
  identity->platformUuid = PlatformText("IOPlatformUUID").value_or("");
  identity->serialNumber = PlatformText("IOPlatformSerialNumber").value_or("");
  computer->userName = mac::NSUserName();
  computer->computerName = mac::SCDynamicStoreCopyComputerName();
}

void _GetMachineType(int32_t* type) {
  // These are exact marker values and not computed ones, so comparing doubles with != works.
  constexpr double kUnknown = -1.0, kUnlimited = -2.0;  // the second: it has external power
  const double remaining = mac::IOPSGetTimeRemainingEstimate();
  // Writes only when there is a real estimate, say 5400 seconds. Otherwise the caller's value
  // stays, so it has to be 0 beforehand.
  if (remaining != kUnknown && remaining != kUnlimited) *type = 1;
}
