// Memory as drivers describe it, and the part of it that a device can reach.

#include <sys/mman.h>

#include <cstdlib>
#include <cstring>
#include <mutex>

#include "mac/kernel/bus.h"
#include "mac/kernel/inside.h"

namespace mac::kernel {
namespace {

constexpr std::uint64_t kPage = 4096;

// What the devices of this Mac can reach at this moment, by bus address.
struct Bus {
  std::mutex mutex;
  std::map<std::uint32_t, const IOMemoryDescriptor*> mapped;

  // The lowest free place, page-aligned; 0: none. Address 0 is left free.
  std::uint32_t Place(const IOMemoryDescriptor* memory) {
    std::uint64_t place = kPage;
    for (const auto& [address, other] : mapped) {
      if (address >= place + memory->getLength()) break;
      place = (address + other->getLength() + kPage - 1) / kPage * kPage;
    }
    if (place + memory->getLength() > UINT32_MAX) return 0;
    mapped[static_cast<std::uint32_t>(place)] = memory;
    return static_cast<std::uint32_t>(place);
  }
};
Bus& TheBus() {
  static Bus& bus = *new Bus;
  return bus;
}

// Large blocks stay here for the next request: fresh pages cost more than the copies made in them.
struct Heap {
  static constexpr std::size_t kBlocks = 4, kShortest = 64 << 10, kLongest = 4 << 20;
  std::mutex mutex;
  std::vector<std::pair<std::size_t, void*>> kept;  // wiped
};
Heap& TheHeap() {
  static Heap& heap = *new Heap;
  return heap;
}

}  // namespace

void* IOMallocZero(std::size_t bytes) {
  {
    std::lock_guard<std::mutex> lock(TheHeap().mutex);
    auto& kept = TheHeap().kept;
    for (auto block = kept.begin(); block != kept.end(); ++block) {
      if (block->first != bytes) continue;
      void* memory = block->second;
      kept.erase(block);
      return memory;
    }
  }
  return std::calloc(1, bytes);
}

void IOFree(void* memory, std::size_t bytes) {
  explicit_bzero(memory, bytes);
  if (bytes >= Heap::kShortest && bytes <= Heap::kLongest) {
    std::lock_guard<std::mutex> lock(TheHeap().mutex);
    auto& kept = TheHeap().kept;
    kept.emplace_back(bytes, memory);
    if (kept.size() <= Heap::kBlocks) return;
    memory = kept.front().second;
    kept.erase(kept.begin());
  }
  std::free(memory);
}

IOMemoryMap::IOMemoryMap(std::uint64_t address, const OSObject* memory)
    : address_(address), memory_(memory) {
  memory->retain();
}
std::uint64_t IOMemoryMap::getVirtualAddress() { return address_; }
IOReturn IOMemoryMap::unmap() {
  address_ = 0;
  memory_.reset();
  return kIOReturnSuccess;
}

IOMemoryDescriptor* IOMemoryDescriptor::withAddressRange(std::uint64_t address,
                                                         std::uint64_t length,
                                                         std::uint32_t direction, task*) {
  return withAddress(reinterpret_cast<void*>(address), length, direction);
}
IOMemoryDescriptor* IOMemoryDescriptor::withAddress(void* address, std::uint64_t length,
                                                    std::uint32_t direction) {
  if (!address || length == 0) return nullptr;
  return new IOMemoryDescriptor(address, length, direction);
}
IOReturn IOMemoryDescriptor::prepare(std::uint32_t) {
  retain();
  return kIOReturnSuccess;
}
IOReturn IOMemoryDescriptor::complete(std::uint32_t) {
  release();
  return kIOReturnSuccess;
}
std::uint64_t IOMemoryDescriptor::getLength() const { return length_; }
std::uint32_t IOMemoryDescriptor::getDirection() const { return direction_; }
IOMemoryMap* IOMemoryDescriptor::createMappingInTask(task*, std::uint64_t, std::uint32_t) {
  return Inside::Map(reinterpret_cast<std::uint64_t>(address_), this);
}

IOBufferMemoryDescriptor* IOBufferMemoryDescriptor::inTaskWithPhysicalMask(task*,
                                                                           std::uint32_t options,
                                                                           std::uint64_t size,
                                                                           std::uint64_t) {
  if (size == 0) return nullptr;
  void* pages = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (pages == MAP_FAILED) return nullptr;
  return new IOBufferMemoryDescriptor(pages, size, options & kIODirectionInOut);
}
IOBufferMemoryDescriptor::~IOBufferMemoryDescriptor() { munmap(getBytesNoCopy(), getLength()); }
void* IOBufferMemoryDescriptor::getBytesNoCopy() { return Inside::Address(this); }

IOMapper* IOMapper::copyMapperForDeviceWithIndex(IOService*, unsigned) { return new IOMapper; }

IODMACommand* IODMACommand::withSpecification(SegmentFunction, std::uint8_t, std::uint64_t,
                                              MappingOptions, std::uint64_t, std::uint32_t,
                                              IOMapper*) {
  return new IODMACommand;
}
IODMACommand::~IODMACommand() { clearMemoryDescriptor(); }

IOReturn IODMACommand::setMemoryDescriptor(const IOMemoryDescriptor* memory, bool) {
  if (!memory) return kIOReturnBadArgument;
  if (memory_) return kIOReturnBusy;
  std::lock_guard<std::mutex> lock(TheBus().mutex);
  busAddress_ = TheBus().Place(memory);
  if (busAddress_ == 0) return kIOReturnNoMemory;
  memory->retain();
  memory_.reset(memory);
  return kIOReturnSuccess;
}

IOReturn IODMACommand::clearMemoryDescriptor(bool) {
  {
    std::lock_guard<std::mutex> lock(TheBus().mutex);
    TheBus().mapped.erase(busAddress_);
    busAddress_ = 0;
  }
  memory_.reset();
  return kIOReturnSuccess;
}

IOReturn IODMACommand::gen32IOVMSegments(std::uint64_t* offset, Segment32* segments,
                                         std::uint32_t* count) {
  if (!memory_ || *offset >= memory_->getLength() || *count == 0) return kIOReturnBadArgument;
  std::uint32_t skipped = static_cast<std::uint32_t>(*offset);
  segments[0] = {busAddress_ + skipped, static_cast<std::uint32_t>(memory_->getLength()) - skipped};
  *offset = memory_->getLength();
  *count = 1;
  return kIOReturnSuccess;
}

void* BusMemory(std::uint64_t address, std::size_t length) {
  std::lock_guard<std::mutex> lock(TheBus().mutex);
  for (const auto& [start, memory] : TheBus().mapped) {
    if (address < start || address - start >= memory->getLength()) continue;
    if (length > memory->getLength() - (address - start)) return nullptr;
    return static_cast<std::uint8_t*>(Inside::Address(memory)) + (address - start);
  }
  return nullptr;
}

}  // namespace mac::kernel
