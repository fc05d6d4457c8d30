// The registry entries above a driver, as the objects that the driver finds there.

#include <mutex>

#include "mac/disks/arrivals.h"
#include "mac/kernel/inside.h"
#include "mac/registry.h"

namespace mac::kernel {
namespace {

// Does not own them: they live as long as somebody is attached to them or holds them.
struct Entries {
  std::mutex mutex;
  std::map<std::uint64_t, IOService*> objects;
};
Entries& All() {
  static Entries& entries = *new Entries;
  return entries;
}

Owned<IOService> Living(std::uint64_t entry) {
  std::lock_guard<std::mutex> lock(All().mutex);
  auto found = All().objects.find(entry);
  if (found == All().objects.end() || !Inside::RetainIfAlive(found->second)) return nullptr;
  return Owned<IOService>(found->second);
}

Owned<IOService> MakeObject(const io_service_t& service) {
  if (IOObjectConformsTo(service, "IOSCSIPeripheralDeviceNub")) {
    return Owned<IOService>(new IOSCSIPeripheralDeviceNub);
  }
  if (IOObjectConformsTo(service, "IOPCIDevice")) return Owned<IOService>(new IOPCIDevice);
  return Owned<IOService>(new IOService);
}

}  // namespace

Owned<IOService> EntryObject(std::uint64_t entry) {
  if (auto object = Living(entry)) return object;
  io_service_t service = IOServiceGetMatchingService(IORegistryEntryIDMatching(entry));
  if (!service) return nullptr;

  auto object = MakeObject(service);
  object->init(PropertyDictionary(IORegistryEntryCreateCFProperties(service)).get());
  if (io_service_t parent = IORegistryEntryGetParentEntry(service)) {
    auto provider = EntryObject(IORegistryEntryGetRegistryEntryID(parent));
    if (!provider || !object->attach(provider.get())) return nullptr;
  }
  Inside::Place(object.get(), entry, disks::DriveOf(entry));

  Owned<IOService> earlier;  // made by another thread meanwhile
  {
    std::lock_guard<std::mutex> lock(All().mutex);
    IOService*& known = All().objects[entry];
    if (known && Inside::RetainIfAlive(known)) {
      earlier.reset(known);
    } else {
      known = object.get();
    }
  }
  return earlier ? std::move(earlier) : std::move(object);
}

void ForgetEntryObject(const IOService* object) {
  std::lock_guard<std::mutex> lock(All().mutex);
  auto found = All().objects.find(Inside::Entry(object));
  if (found != All().objects.end() && found->second == object) All().objects.erase(found);
}

IOSCSIPeripheralDeviceNub* NubOf(const std::string& drive) {
  io_iterator_t nubs;
  IOServiceGetMatchingServices(IOServiceMatching("IOSCSIPeripheralDeviceNub"), nubs);
  while (io_service_t nub = IOIteratorNext(nubs)) {
    std::uint64_t entry = IORegistryEntryGetRegistryEntryID(nub);
    if (disks::DriveOf(entry) != drive) continue;
    return static_cast<IOSCSIPeripheralDeviceNub*>(EntryObject(entry).release());
  }
  return nullptr;
}

}  // namespace mac::kernel
