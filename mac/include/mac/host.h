// What the host says of itself. Every value is a key of the machine (mac/machine/defaults.json).

#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace mac {

template <class T>
std::optional<T> sysctlbyname(const std::string& name);  // T: text or the exact width

struct ProcessorTicks {
  uint64_t user, system, idle, nice;
};
struct MTLDevice {
  std::string name;
  uint64_t recommendedMaxWorkingSetSize;
  bool isRemovable, isLowPower;
  uint64_t registryID;
};
struct NSScreen {
  double refreshRate;
  int bitsPerPixel, colorComponents;
  int width, height;
};  // pixels
struct AudioDevice {
  uint32_t id;
  std::string name, manufacturer, uid;
  uint32_t transport;
  int inputStreams, outputStreams;
};
struct NSLocale {
  uint32_t windowsLocaleCode;
  std::string displayName;
};
struct Amount {
  uint64_t total, available;
};

std::vector<ProcessorTicks> host_processor_info();  // per processor; empty: failed
std::optional<uint64_t> host_free_pages();
std::optional<Amount> SwapUsage();   // total 0: no swap
std::optional<Amount> TaskMemory();  // virtual size, and virtual minus resident
std::array<int, 3> operatingSystemVersion();
uint64_t physicalMemory();
double IOPSGetTimeRemainingEstimate();  // -1.0 unknown, -2.0 unlimited
std::vector<MTLDevice> MTLCopyAllDevices();
NSScreen mainScreen();
std::optional<std::vector<AudioDevice>> AudioDevices();  // none: the list cannot be read
std::vector<std::string> preferredLanguages();
NSLocale currentLocale();
std::string SCDynamicStoreCopyComputerName();

enum class Directory { kApplicationSupport, kLibrary };
std::optional<std::string> UserDirectory(Directory);  // no slash at the end; never created
int SecRandomCopyBytes(void* bytes, size_t length);   // 0: every byte was delivered
void NSLog(const std::string& text);

}  // namespace mac
