// What the host says of itself: keys of the machine, read with the types that callers expect.

#include "mac/host.h"

#include <sys/random.h>
#include <unistd.h>

#include <cstdio>
#include <fstream>
#include <mutex>

#include "mac/clock.h"
#include "mac/machine/log.h"
#include "mac/machine/machine.h"
#include "mac/process/user.h"

namespace mac {
namespace {

// The system's values and their widths in bytes; 0: a text.
constexpr struct {
  const char* name;
  size_t width;
} kSystemValues[] = {{"machdep.cpu.vendor", 0},
                     {"machdep.cpu.brand_string", 0},
                     {"kern.uuid", 0},
                     {"kern.ostype", 0},
                     {"machdep.cpu.core_count", 4},
                     {"hw.cputype", 4},
                     {"hw.cpu64bit_capable", 4},
                     {"kern.kdbg.debug", 4},
                     {"hw.pagesize", 4},
                     {"hw.nperflevels", 4},
                     {"hw.perflevel0.l1dcachesize", 4},
                     {"hw.perflevel0.l1icachesize", 4},
                     {"hw.perflevel0.l2cachesize", 4},
                     {"hw.perflevel0.l3cachesize", 4},
                     {"hw.cpufrequency", 8},
                     {"hw.cpufrequency_max", 8},
                     {"hw.busfrequency", 8},
                     {"kern.boottime", 8}};

// Missing, too, when it has another width: a number is read with its own or not at all.
Value SystemValue(const std::string& name, size_t width) {
  // Name and width must both match an entry: "hw.pagesize" asked for with 8 bytes gives nothing,
  // though it is known with 4.
  for (const auto& known : kSystemValues) {
    if (name != known.name || width != known.width) continue;
    if (name != "kern.boottime") return machine::Setting(name);
    // The boot time is derived from the clock, not read: at 1,000,000 seconds since the epoch with
    // an uptime of 400, it is 999,600.
    return std::chrono::duration_cast<std::chrono::seconds>(Now().time_since_epoch() - Uptime())
        .count();
  }
  return {};
}

template <class Item>
std::vector<Item> ListOf(const Value& list, Item (*read)(const Value&)) {
  std::vector<Item> items;
  for (const Value& item : list.items()) items.push_back(read(item));
  return items;
}

MTLDevice Display(const Value& it) {
  // Filled by position, so this order must follow the fields of MTLDevice; the same holds for
  // Audio below and AudioDevice.
  return {it["name"].asString(), it["recommendedMaxWorkingSetSize"].asUInt(),
          it["isRemovable"].asBool(), it["isLowPower"].asBool(), it["registryID"].asUInt()};
}

AudioDevice Audio(const Value& it) {
  return {uint32_t(it["id"].asUInt()),        it["name"].asString(),
          it["manufacturer"].asString(),      it["uid"].asString(),
          uint32_t(it["transport"].asUInt()), int(it["inputStreams"].asInt()),
          int(it["outputStreams"].asInt())};
}

// The processors' counters. Each look takes the next load of the list; the last one stays.
class Processors {
 public:
  // The counters only grow, by 100 ticks a look, so a load shows as the difference between two
  // looks. With the list 30, 80 the first look gives user 30 and idle 70, the second user 110 and
  // idle 90: 80 of 100 were busy. A third look adds 80 again.
  std::vector<ProcessorTicks> Look() {
    std::lock_guard lock(mutex_);
    Value load = machine::Setting("cpu.load");
    if (!load.exists()) return {};
    // A changed setting starts from its first load. Without this, the index kept from a longer
    // list could lie beyond the end of a shorter one.
    if (load != load_) next_ = 0;
    load_ = load;
    if (load.kind() == Value::Array) {
      if (load.size() == 0) return {};
      // From here `load` is a single item, while load_ keeps the whole list for the comparison at
      // the next look.
      load = load_[next_];
      if (next_ + 1 < load_.size()) ++next_;
    }
    // "still" adds nothing to either counter, so two looks can show no time passing at all.
    if (load.asString() != "still") {
      // Capped, since 100 - busy is unsigned and would wrap round to a huge idle time for a load
      // above 100.
      uint64_t busy = std::min<uint64_t>(load.asUInt(), 100);
      ticks_.user += busy;
      ticks_.idle += 100 - busy;
    }
    // At least one processor is reported, even when the setting reads as 0. All of them share the
    // same ticks.
    size_t count = std::max<size_t>(machine::Setting("machdep.cpu.core_count").asUInt(), 1);
    return std::vector<ProcessorTicks>(count, ticks_);
  }

 private:
  std::mutex mutex_;
  Value load_;
  size_t next_ = 0;
  ProcessorTicks ticks_{};
};

}  // namespace

// The width asked for is the size of T, so the caller's type must fit the table: int64_t finds
// "hw.cpufrequency", int32_t doesn't.
template <class T>
std::optional<T> sysctlbyname(const std::string& name) {
  Value value = SystemValue(name, sizeof(T));
  return value.exists() ? std::optional(T(value.asInt())) : std::nullopt;
}
// Width 0 finds the texts alone; the name of a number gives none here.
template <>
std::optional<std::string> sysctlbyname(const std::string& name) {
  Value value = SystemValue(name, 0);
  return value.exists() ? std::optional(value.asString()) : std::nullopt;
}
// The template's body is visible in this file alone, so other files can link just the types listed
// here. A further type needs a line of its own.
template std::optional<int32_t> sysctlbyname(const std::string&);
template std::optional<uint32_t> sysctlbyname(const std::string&);
template std::optional<int64_t> sysctlbyname(const std::string&);
template std::optional<uint64_t> sysctlbyname(const std::string&);

std::vector<ProcessorTicks> host_processor_info() {
  // One object for the whole process: the counters and the place in the list must last from call
  // to call. Its mutex lets several threads look.
  static Processors processors;
  return processors.Look();
}

std::optional<uint64_t> host_free_pages() {
  Value pages = machine::Setting("memory.free_pages");
  return pages.exists() ? std::optional(pages.asUInt()) : std::nullopt;
}

std::optional<Amount> SwapUsage() {
  Value swap = machine::Setting("memory.swap");
  if (!swap.exists()) return {};
  return Amount{swap["total"].asUInt(), swap["available"].asUInt()};
}

std::optional<Amount> TaskMemory() {
  // The first two numbers in statm are the process's total and resident sizes in pages. With 1000
  // and 300 pages of 4096 bytes, the result is 4,096,000 in total and 2,867,200 not resident.
  uint64_t total = 0, resident = 0;
  if (!(std::ifstream("/proc/self/statm") >> total >> resident)) return {};
  uint64_t page = uint64_t(sysconf(_SC_PAGESIZE));
  return Amount{total * page, (total - resident) * page};
}

std::array<int, 3> operatingSystemVersion() {
  // Parts that the text lacks stay 0, as sscanf stops at the first that doesn't fit: "10.15" gives
  // 10, 15, 0.
  std::array<int, 3> parts{};
  std::string version = machine::Setting("os.version").asString();
  std::sscanf(version.c_str(), "%d.%d.%d", &parts[0], &parts[1], &parts[2]);
  return parts;
}

uint64_t physicalMemory() { return machine::Setting("memory.size").asUInt(); }

double IOPSGetTimeRemainingEstimate() {
  Value remaining = machine::Setting("power.remaining");
  // A missing setting gives -1, which keeps it apart from a set value of 0.
  return remaining.exists() ? remaining.asReal() : -1.0;
}

std::vector<MTLDevice> MTLCopyAllDevices() { return ListOf(machine::Setting("displays"), Display); }

NSScreen mainScreen() {
  Value it = machine::Setting("screen");
  return {it["refreshRate"].asReal(), int(it["bitsPerPixel"].asInt()),
          int(it["colorComponents"].asInt()), int(it["width"].asInt()), int(it["height"].asInt())};
}

std::optional<std::vector<AudioDevice>> AudioDevices() {
  Value devices = machine::Setting("audio");
  // None when the setting is missing; a list without items gives an empty vector instead.
  return devices.exists() ? std::optional(ListOf(devices, Audio)) : std::nullopt;
}

std::vector<std::string> preferredLanguages() {
  return machine::ToTexts(machine::Setting("locale.languages"));
}

NSLocale currentLocale() {
  return {uint32_t(machine::Setting("locale.code").asUInt()),
          machine::Setting("locale.name").asString()};
}

std::string SCDynamicStoreCopyComputerName() {
  return machine::Setting("computer.name").asString();
}

std::optional<std::string> UserDirectory(Directory directory) {
  std::string library = process::HomeOf(process::CurrentUser()) + "/Library";
  if (directory == Directory::kLibrary) return library;
  // Checked after the library has been returned, so this fault strikes the application support
  // folder alone.
  if (machine::Fault("directory")) return {};
  return library + "/Application Support";
}

int SecRandomCopyBytes(void* bytes, size_t length) {
  if (machine::Fault("random")) return -1;
  for (char* next = static_cast<char*>(bytes); length > 0;) {
    // The kernel may hand out fewer bytes than asked for, so the loop goes on behind those that
    // came. After a failure the buffer may be partly filled.
    ssize_t count = getrandom(next, length, 0);
    if (count < 0) return -1;
    next += count;
    length -= size_t(count);
  }
  return 0;
}

void NSLog(const std::string& text) { machine::Log(text); }

}  // namespace mac
