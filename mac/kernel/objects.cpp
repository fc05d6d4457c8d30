// Counted objects, the values of properties, and classes that are made by name.

#include <mutex>

#include "mac/kernel/inside.h"

namespace mac::kernel {
namespace {

std::atomic<std::size_t> live{0};

struct Classes {
  std::mutex mutex;
  std::map<std::string, OSObject* (*)()> makers;
};
Classes& AllClasses() {
  static Classes& classes = *new Classes;  // extensions are never unloaded, nor is their table
  return classes;
}

}  // namespace

OSObject::OSObject() { ++live; }
OSObject::~OSObject() { --live; }
void OSObject::retain() const { ++references_; }
void OSObject::release() const {
  if (--references_ == 0) const_cast<OSObject*>(this)->free();
}
void OSObject::free() { delete this; }

bool Inside::RetainIfAlive(const OSObject* object) {
  int count = object->references_;
  while (count > 0) {
    if (object->references_.compare_exchange_weak(count, count + 1)) return true;
  }
  return false;
}

std::size_t LiveObjects() {
  NoticeRemovals();
  return live;
}

std::uint32_t OSNumber::unsigned32BitValue() const { return static_cast<std::uint32_t>(value_); }
const char* OSString::getCStringNoCopy() const { return text_.c_str(); }
std::uint32_t OSString::getLength() const { return static_cast<std::uint32_t>(text_.size()); }

OSObject* OSDictionary::getObject(const char* key) const {
  auto member = members_.find(key);
  return member == members_.end() ? nullptr : member->second.get();
}
std::vector<std::string> OSDictionary::keys() const {
  std::vector<std::string> keys;
  for (const auto& member : members_) keys.push_back(member.first);
  return keys;
}

Owned<OSObject> PropertyObject(const Value& value) {
  switch (value.kind()) {
    case Value::Integer:
      return Owned<OSObject>(new OSNumber(value.asUInt()));
    case Value::String:
      return Owned<OSObject>(new OSString(value.asString()));
    case Value::Dictionary:
      return PropertyDictionary(value);
    default:
      return nullptr;
  }
}

Owned<OSDictionary> PropertyDictionary(const Value& value) {
  OSDictionary::Members members;
  for (const auto& [key, member] : value.members()) {
    if (auto object = PropertyObject(member)) members[key] = std::move(object);
  }
  return Owned<OSDictionary>(new OSDictionary(std::move(members)));
}

ClassEntry::ClassEntry(const char* name, OSObject* (*make)()) {
  std::lock_guard<std::mutex> lock(AllClasses().mutex);
  AllClasses().makers[name] = make;
}

OSObject* allocClassWithName(const char* className) {
  OSObject* (*make)() = nullptr;
  {
    std::lock_guard<std::mutex> lock(AllClasses().mutex);
    auto found = AllClasses().makers.find(className);
    if (found != AllClasses().makers.end()) make = found->second;
  }
  return make ? make() : nullptr;
}

}  // namespace mac::kernel
