// What the parts of the runtime know of one another's objects, and drivers don't.

#pragma once

#include <cstdint>
#include <string>

#include "mac/kernel.h"
#include "mac/property_list.h"

namespace mac::kernel {

// The way past the classes' private parts.
struct Inside {
  static bool RetainIfAlive(const OSObject* object);  // false: its last release has begun

  static void Place(IOService* service, std::uint64_t entry, const std::string& drive) {
    service->entry_ = entry;
    service->drive_ = drive;
  }
  static std::uint64_t Entry(const IOService* service) { return service->entry_; }
  static const std::string& Drive(const IOService* service) { return service->drive_; }
  static unsigned long PowerStates(const IOService* service) { return service->powerStates_; }
  static std::atomic<IOService*>& Holder(IOSCSIPeripheralDeviceNub* nub) { return nub->holder_; }

  static void* Address(const IOMemoryDescriptor* memory) { return memory->address_; }
  static IOMemoryMap* Map(std::uint64_t address, const OSObject* memory) {
    return new IOMemoryMap(address, memory);
  }
};

// A property as the kernel knows it: a number, a text or a dictionary; null: of another kind.
Owned<OSObject> PropertyObject(const Value&);
Owned<OSDictionary> PropertyDictionary(const Value&);

// The object for a registry entry above a driver, attached to its own providers up to the root; one
// per entry at a time. Null: the entry has left.
Owned<IOService> EntryObject(std::uint64_t entry);
void ForgetEntryObject(const IOService*);  // it is about to go

// Ends the drivers of drives that have left. Every call into the runtime begins with it.
void NoticeRemovals();

}  // namespace mac::kernel
