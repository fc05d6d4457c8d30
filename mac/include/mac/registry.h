// The device registry: entries, their properties, matching, and notices of what comes and goes.
// Iterators yield a snapshot in tree order: parent before children, siblings as they were created.

#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "mac/io_return.h"
#include "mac/property_list.h"
#include "mac/run_loop.h"

namespace mac {

class io_object_t {  // holds an entry's id and nothing else; empty: none
 public:
  explicit operator bool() const { return id_ != 0; }
  bool operator==(const io_object_t& other) const { return id_ == other.id_; }
  bool operator!=(const io_object_t& other) const { return id_ != other.id_; }

 private:
  friend struct RegistryAccess;  // the layer's own way in
  std::uint64_t id_ = 0;
};
using io_service_t = io_object_t;
using io_registry_entry_t = io_object_t;
class io_iterator_t {  // copies share one position
 public:
  explicit operator bool() const { return state_ != nullptr; }  // false: empty

 private:
  friend struct RegistryAccess;
  std::shared_ptr<struct IteratorState> state_;
};

Value IOServiceMatching(const std::string& className);  // Missing: failed
Value IOBSDNameMatching(const std::string& bsdName);
Value IORegistryEntryIDMatching(std::uint64_t id);
io_service_t IOServiceGetMatchingService(const Value& matching);  // the first, or none
IOReturn IOServiceGetMatchingServices(const Value& matching, io_iterator_t& found);
io_object_t IOIteratorNext(io_iterator_t&);

bool IOObjectConformsTo(const io_object_t&, const std::string& className);
std::string IOObjectGetClass(const io_object_t&);
std::uint64_t IORegistryEntryGetRegistryEntryID(const io_object_t&);    // 0: cannot be read
io_registry_entry_t IORegistryEntryGetParentEntry(const io_object_t&);  // none: top, or terminated
io_registry_entry_t IORegistryEntryGetChildEntry(const io_object_t&);   // the first child
io_iterator_t IORegistryEntryGetChildIterator(const io_object_t&);      // empty: failed
bool IORegistryEntryInPlane(const io_object_t&);                        // false once terminated
enum { kIORegistryIterateRecursively = 1, kIORegistryIterateParents = 2 };
Value IORegistryEntryCreateCFProperty(const io_object_t&, const std::string& key);
Value IORegistryEntrySearchCFProperty(const io_object_t&, const std::string& key, int options = 0);
Value IORegistryEntryCreateCFProperties(const io_object_t&);  // all own ones; Missing: failed

class IONotificationPortRef {  // its registrations end with its last copy
 public:
  explicit operator bool() const { return state_ != nullptr; }

 private:
  friend struct RegistryAccess;
  std::shared_ptr<struct NotificationPortState> state_;
};
IONotificationPortRef IONotificationPortCreate();
CFRunLoopSourceRef IONotificationPortGetRunLoopSource(
    const IONotificationPortRef&);  // none: failed
inline constexpr char kIOPublishNotification[] = "IOServicePublish";
inline constexpr char kIOTerminatedNotification[] = "IOServiceTerminate";
IOReturn IOServiceAddMatchingNotification(const IONotificationPortRef&, const std::string& type,
                                          const Value& matching,
                                          std::function<void(io_iterator_t&)> callback,
                                          io_iterator_t& found);

}  // namespace mac
