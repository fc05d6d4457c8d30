/*
 * Collects two reduced records, one for the controller behind a disk and one for operating system,
 * board and memory. Each entry point splits its work into tasks for RunTogether, and each task
 * writes to its own part of the record. The values come from the device registry, kernel settings,
 * the system reports and one run of awk. Where a source has no answer, the member mostly keeps its
 * earlier value, so callers should pass a fresh record.
 */
#include "Dev/BL/SYSINFO/host_summary.h"

#include <algorithm>
#include <set>

#include "Dev/BL/SYSINFO/host_values.h"
#include "Dev/BL/SYSINFO/number_text.h"
#include "Dev/BL/SYSINFO/platform_entry.h"
#include "Dev/BL/SYSINFO/program_text.h"
#include "Dev/BL/SYSINFO/system_reports.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/together.h"
#include "mac/host.h"
#include "mac/questions.h"
#include "mac/registry.h"

namespace {

constexpr wchar_t kModule[] = L"SYSINFO";

// ---- The controller behind a disk ----

// An identifier on the PCI bus, whose lowest byte comes first.
void ReadId(const mac::io_service_t& controller, const char* key, std::string& text) {
  // The value holds raw bytes, which are read from last to first: 86 80 00 00 becomes 0x8086 and
  // the text "8086". At most eight bytes are taken, as many as the number can hold. Small values
  // are padded to two digits, such as "05".
  const mac::Value value = mac::IORegistryEntryCreateCFProperty(controller, key);
  if (!value.exists()) return;
  unsigned long long id = 0;
  const std::string bytes = value.asString().substr(0, sizeof id);
  std::for_each(bytes.rbegin(), bytes.rend(), [&](unsigned char byte) { id = id << 8 | byte; });
  text = Formatted("%02llx", id);
}

// The entry that stands so many steps above; none when the way ends before.
mac::io_service_t Ancestor(mac::io_service_t entry, int steps) {
  // When the parents run out, `continue` leads back to the loop's condition, which ends the climb
  // with none. A parent whose properties can't be read ends it as well.
  while (entry && steps-- > 0) {
    entry = mac::IORegistryEntryGetParentEntry(entry);
    if (!entry || mac::IORegistryEntryCreateCFProperties(entry).exists()) continue;
    TP_LOG(kModule, Failure, L"Failed to create registry properties of service");
    return {};
  }
  return entry;
}

void _GetDrvInfoForUPPLC(unsigned disk, DRIVER_INFO_FORUPPLC* info) {
  mac::io_iterator_t media;
  if (mac::IOServiceGetMatchingServices(mac::IOServiceMatching("IOMedia"), media) !=
          mac::kIOReturnSuccess ||
      !media) {
    TP_LOG(kModule, Failure, L"No storage media available.");
    return;
  }
  // The first one with its number is the whole disk, the others are partitions.
  while (const mac::io_service_t medium = mac::IOIteratorNext(media)) {
    if (mac::IORegistryEntryCreateCFProperty(medium, "BSD Unit") != mac::Value(disk)) continue;
    // Above an internal disk: its driver, the device, the controller, and that one's PCI device.
    const mac::io_service_t controller = Ancestor(medium, 4);
    // With fewer than four entries above the disk, the record stays as it was.
    if (!controller) return;
    ReadId(controller, "vendor-id", info->vendorId);
    ReadId(controller, "device-id", info->deviceId);
    ReadId(controller, "revision-id", info->revisionId);
    const mac::Value driver =
        mac::IORegistryEntryCreateCFProperty(controller, "driver-child-bundle");
    if (driver.exists()) info->driverName = driver.asString();
    // Stops at the first match, so the partitions with the same number are never looked at.
    return;
  }
}

// ---- Operating system, board and memory ----

std::string GetMacOSName(const ICPLManager* platform) {
  // Without a platform layer no program can be run, so the name is empty.
  if (!platform) return "";
  const auto system = Make<ICPLSystem>(*platform);
  if (!system) {
    TP_LOG(kModule, Failure, L"Failed to create CPL object");
    return "";
  }
  CPLProcessInfo process;
  process.program = L"/usr/bin/awk";
  process.arguments = tp_strutils::UTF8ToWide(OSAL::kReleaseNameArguments);
  process.waitSeconds = mac::kPatience.count();
  std::string name;
  // A failure is only logged; whatever text did arrive is still used below.
  if (!system->ExecuteProcess(process, &name))
    TP_LOG(kModule, Failure, L"Failed to execute ExecuteProcess");
  // Exactly one character goes, so the program's output has to end with a single line break. The
  // check matters because pop_back on an empty string is undefined.
  if (!name.empty()) name.pop_back();  // the line's end
  // Drops each backslash, wherever it stands in the name.
  name.erase(std::remove(name.begin(), name.end(), '\\'), name.end());
  return name;
}

// The factor is 2 to the power of -30, so 6442450944 bytes give "6.000 GB".
std::string Gigabytes(uint64_t bytes) { return Formatted("%.3f GB", bytes * 0x1p-30f); }

// Fills the four members that tell an amount of memory.
void Tell(const mac::Amount& amount, std::string& total, std::string& available, std::string& used,
          int32_t& load) {
  // The numbers are unsigned: `available` must not exceed `total`, or the difference wraps round
  // to a huge amount.
  const uint64_t inUse = amount.total - amount.available;
  total = Gigabytes(amount.total);
  available = Gigabytes(amount.available);
  used = Gigabytes(inUse);
  // The fraction is cut off, not rounded: 5 of 8 GB in use is 62.5 and gives 62. The test for 0
  // avoids a division by zero.
  load = amount.total == 0 ? 0 : static_cast<float>(inUse) / amount.total * 100.0;
}

void GetMemoryInfo(SYSTEM_MEMORY* memory) {
  if (const auto own = mac::TaskMemory())
    Tell(*own, memory->virtualTotal, memory->virtualAvailable, memory->virtualUsed,
         memory->virtualLoad);

  const uint64_t physical = mac::physicalMemory();
  // Set on its own first, so that the total is known even when the page size or the free pages are
  // not.
  memory->physicalTotal = Gigabytes(physical);
  const auto pageSize = mac::sysctlbyname<uint32_t>("hw.pagesize");
  const auto freePages = mac::host_free_pages();
  if (pageSize && freePages)
    Tell({physical, *pageSize * *freePages}, memory->physicalTotal, memory->physicalAvailable,
         memory->physicalUsed, memory->physicalLoad);

  const auto swap = mac::SwapUsage();
  if (!swap) return;
  Tell(*swap, memory->swapTotal, memory->swapAvailable, memory->swapUsed, memory->swapLoad);
  // Replaces the "0.000 GB" texts that Tell has just written; the load stays 0.
  if (swap->total == 0) memory->swapTotal = memory->swapAvailable = memory->swapUsed = "N/A";
}

void _GetOsInfo(const ICPLManager* platform, OS_INFO* os) {
  os->name = GetMacOSName(platform);
  const auto [major, minor, patch] = mac::operatingSystemVersion();
  os->version = std::to_string(major) + "." + std::to_string(minor) + "." + std::to_string(patch);
  // For version 14.5.0 this is "5".
  os->servicePack = std::to_string(minor);
  os->systemDirectory = "/";
  if (const auto capable = mac::sysctlbyname<int32_t>("hw.cpu64bit_capable"))
    os->architecture = *capable == 1 ? "64-Bit" : "32-Bit";
  if (const auto debug = mac::sysctlbyname<int32_t>("kern.kdbg.debug"))
    os->debugBuild = *debug == 1;
  const mac::NSLocale locale = mac::currentLocale();
  os->localeCode = locale.windowsLocaleCode;
  os->language = locale.displayName;
  // Falling back to the member itself keeps its value when the kernel doesn't know the setting.
  os->kernelUuid = mac::sysctlbyname<std::string>("kern.uuid").value_or(os->kernelUuid);
  os->osType = mac::sysctlbyname<std::string>("kern.ostype").value_or(os->osType);
}

void _GetMbInfo(MOTHERBOARD_INFO* board) {
  const SysInfoParser reports;
  // Has to run first: the lines below replace what the report says, but only where the other
  // source has an answer.
  reports.GetMotherboardInfo(board);
  board->cpuVendor = reports.CpuVendor().value_or(board->cpuVendor);
  // The model identifier is only the second choice, for computers without a product name.
  auto product = PlatformText("product-name");
  if (!product) product = PlatformText("model");
  board->productName = product.value_or(board->productName);
  board->serialNumber = PlatformText("IOPlatformSerialNumber").value_or(board->serialNumber);
}

}  // namespace

void FIllSysInfoUPPLC(unsigned disk, SysInfoForUPPLC* record) {
  RunTogether(kModule, {
                           [&] { _GetDrvInfoForUPPLC(disk, &record->driverInfo); },
                           [&] { _GetMachineType(&record->systemType); },
                       });
}

void FIllSysInfoUPPLC_NoneDevice(const ICPLManager* platform, SysInfoUPPLCNonDevice* record) {
  RunTogether(kModule, {
                           [&] { _GetOsInfo(platform, &record->os); },
                           [&] { GetMemoryInfo(&record->memory); },
                           [&] { _GetMbInfo(&record->motherboard); },
                       });
}
