// PCI devices: configuration space, capabilities and device memory. The Thunderbolt drive has two:
// its hot-plug port, and below that its controller with one device memory.

#include <sys/mman.h>

#include <mutex>

#include "mac/drives/drive.h"
#include "mac/kernel/inside.h"

namespace mac::kernel {
namespace {

using drives::Pci;

// Where a modelled device keeps its one capability.
constexpr std::uint32_t kCapability = 0x40;
constexpr std::size_t kMemorySize = 16384;

bool BelowAnother(const IOPCIDevice* device) {
  return OSDynamicCast<IOPCIDevice>(device->getProvider());
}
Pci SpaceOf(const IOPCIDevice* device) {
  return BelowAnother(device) ? Pci::Controller : Pci::Port;
}

// Registers are 32 bits wide and aligned; smaller ones are parts of them.
std::uint32_t Read(const IOPCIDevice* device, std::uint64_t offset) {
  std::uint32_t aligned = static_cast<std::uint32_t>(offset) & ~3u;
  return drives::PciRead(Inside::Drive(device), SpaceOf(device), aligned) >> offset % 4 * 8;
}

// Device memory answers through functions only. Its pages have no access rights, so that a plain
// read ends the process instead of giving stale bytes.
class DeviceMemory : public OSObject {
 public:
  explicit DeviceMemory(std::string drive)
      : drive_(std::move(drive)),
        base_(mmap(nullptr, kMemorySize, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0)) {
    std::lock_guard<std::mutex> lock(Mutex());
    All()[Address()] = drive_;
  }
  std::uint64_t Address() const { return reinterpret_cast<std::uint64_t>(base_); }

  // The drive whose memory lies there, and the place in it.
  static std::string Find(const volatile void* place, std::uint32_t& offset) {
    auto address = reinterpret_cast<std::uint64_t>(place);
    std::lock_guard<std::mutex> lock(Mutex());
    auto next = All().upper_bound(address);
    if (next == All().begin()) return "";
    auto [base, drive] = *std::prev(next);
    offset = static_cast<std::uint32_t>(address - base);
    return address - base < kMemorySize ? drive : "";
  }

 private:
  ~DeviceMemory() override {
    std::lock_guard<std::mutex> lock(Mutex());
    All().erase(Address());
    munmap(base_, kMemorySize);
  }
  static std::mutex& Mutex() {
    static std::mutex& mutex = *new std::mutex;
    return mutex;
  }
  static std::map<std::uint64_t, std::string>& All() {
    static auto& all = *new std::map<std::uint64_t, std::string>;
    return all;
  }

  std::string drive_;
  void* base_;
};

}  // namespace

bool IOPCIDevice::setMemoryEnable(bool) { return true; }
std::uint32_t IOPCIDevice::getDeviceMemoryCount() { return BelowAnother(this) ? 1 : 0; }

IOMemoryMap* IOPCIDevice::mapDeviceMemoryWithIndex(std::uint32_t index) {
  if (index >= getDeviceMemoryCount()) return nullptr;
  Owned<DeviceMemory> memory(new DeviceMemory(Inside::Drive(this)));
  return Inside::Map(memory->Address(), memory.get());
}

std::uint32_t IOPCIDevice::extendedFindPCICapability(std::uint32_t id, std::uint64_t* offset) {
  std::uint32_t capability = configRead32(kCapability);
  if ((capability & 0xFF) != id) return 0;
  if (offset) *offset = kCapability;
  return capability;
}

std::uint8_t IOPCIDevice::configRead8(std::uint64_t offset) {
  return static_cast<std::uint8_t>(Read(this, offset));
}
std::uint16_t IOPCIDevice::configRead16(std::uint64_t offset) {
  return static_cast<std::uint16_t>(Read(this, offset));
}
std::uint32_t IOPCIDevice::configRead32(std::uint64_t offset) { return Read(this, offset); }
void IOPCIDevice::configWrite16(std::uint64_t offset, std::uint16_t value) {
  std::uint32_t aligned = static_cast<std::uint32_t>(offset) & ~3u;
  unsigned shift = offset % 4 * 8;
  std::uint32_t rest = configRead32(aligned) & ~(0xFFFFu << shift);
  drives::PciWrite(Inside::Drive(this), SpaceOf(this), aligned,
                   rest | std::uint32_t{value} << shift);
}
std::uint32_t IOPCIDevice::extendedConfigRead32(std::uint64_t offset) { return Read(this, offset); }
void IOPCIDevice::extendedConfigWrite32(std::uint64_t offset, std::uint32_t value) {
  drives::PciWrite(Inside::Drive(this), SpaceOf(this), static_cast<std::uint32_t>(offset), value);
}

std::uint32_t OSReadLittleInt32(const volatile void* base, std::size_t offset) {
  std::uint32_t place = 0;
  std::string drive = DeviceMemory::Find(static_cast<const volatile char*>(base) + offset, place);
  return drive.empty() ? UINT32_MAX : drives::PciRead(drive, Pci::Memory, place);
}
void OSWriteLittleInt32(volatile void* base, std::size_t offset, std::uint32_t value) {
  std::uint32_t place = 0;
  std::string drive = DeviceMemory::Find(static_cast<volatile char*>(base) + offset, place);
  if (!drive.empty()) drives::PciWrite(drive, Pci::Memory, place, value);
}

}  // namespace mac::kernel
