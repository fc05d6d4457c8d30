// The device registry: matching, and walking the tree.
#include "mac/registry.h"

#include "mac/machine/machine.h"
#include "mac/registry/classes.h"
#include "mac/registry/lookup.h"

namespace mac {
namespace {

using disks::Entry;
using machine::Fault;
using registry::ClassAsked;
using registry::Found;

// Looks the id up afresh, so an object that was live in one call may be terminated in the next.
Found Look(const io_object_t& object) { return Found(RegistryAccess::Id(object)); }

std::deque<std::uint64_t> LiveMatches(const Value& matching) {
  std::deque<std::uint64_t> ids;
  // One picture serves the whole search, so the entry pointers stay valid and all results belong
  // to the same moment.
  disks::PicturePtr now = disks::Now();
  const auto look = [&](const Entry& entry) {
    if (registry::Matches(Found(now, entry), matching)) ids.push_back(entry.id);
  };
  // An id or a BSD name only narrows the candidates. Each still goes through Matches, so an id
  // together with a wrong provider class yields nothing.
  const Value &id = matching["IORegistryEntryID"], &name = matching["BSD Name"];
  if (id.exists()) {  // these two are asked for with every command to a drive
    if (const Entry* entry = now->ById(id.asUInt())) look(*entry);
  } else if (name.exists()) {
    for (const Entry* entry : now->Showing(name.asString())) look(*entry);
  } else {
    for (const Entry& entry : now->entries) look(entry);
  }
  return ids;
}

io_iterator_t Iterate(std::deque<std::uint64_t> ids) {
  auto state = std::make_shared<IteratorState>();
  state->entries = std::move(ids);
  return RegistryAccess::Iterator(std::move(state));
}

// A fault narrowed by the entry's class.
bool Fails(const char* point, const Found& entry) {
  // The test for an empty entry has to come first, because ClassName needs an entry to read from.
  return !entry || Fault(point, {entry.ClassName()}).has_value();
}

}  // namespace

// Under a fault the result does not exist, which IOServiceGetMatchingServices answers with
// kIOReturnBadArgument.
Value IOServiceMatching(const std::string& className) {
  if (Fault("registry.matching", {className})) return {};
  return Value::dictionary({{"IOProviderClass", className}});
}

Value IOBSDNameMatching(const std::string& bsdName) {
  return Value::dictionary({{"BSD Name", bsdName}});
}

Value IORegistryEntryIDMatching(std::uint64_t id) {
  return Value::dictionary({{"IORegistryEntryID", id}});
}

// An empty object stands for a failure as well as for no match; callers that must tell them apart
// need the iterator version.
io_service_t IOServiceGetMatchingService(const Value& matching) {
  io_iterator_t found;
  if (IOServiceGetMatchingServices(matching, found) != kIOReturnSuccess) return {};
  return IOIteratorNext(found);
}

IOReturn IOServiceGetMatchingServices(const Value& matching, io_iterator_t& found) {
  if (!matching.exists()) return kIOReturnBadArgument;
  if (IOReturn code = machine::FaultCode("registry.match", {ClassAsked(matching)})) return code;
  std::deque<std::uint64_t> ids = LiveMatches(matching);
  // No match is still a success, but with an iterator that has no state. The return code alone
  // does not say whether anything was found.
  found = ids.empty() ? io_iterator_t() : Iterate(std::move(ids));
  return kIOReturnSuccess;
}

io_object_t IOIteratorNext(io_iterator_t& iterator) {
  IteratorState* state = RegistryAccess::State(iterator);
  if (!state) return {};
  std::lock_guard lock(state->mutex);
  // Set by the call that finds the queue empty, not by the one that takes the last entry: with two
  // entries, by the third call. Notifications call back only after this, so a caller that stops
  // early gets no further callback.
  state->drained = state->entries.empty();
  if (state->drained) return {};
  io_object_t object = RegistryAccess::Object(state->entries.front());
  state->entries.pop_front();
  return object;
}

bool IOObjectConformsTo(const io_object_t& object, const std::string& className) {
  Found entry = Look(object);
  return entry && registry::Conforms(entry.ClassName(), className);
}

std::string IOObjectGetClass(const io_object_t& object) {
  Found entry = Look(object);
  return entry ? entry.ClassName() : "";
}

std::uint64_t IORegistryEntryGetRegistryEntryID(const io_object_t& object) {
  Found entry = Look(object);
  return Fails("registry.id", entry) ? 0 : entry.Id();
}

// Terminated entries have no parent to show, even though their properties can still be read.
io_registry_entry_t IORegistryEntryGetParentEntry(const io_object_t& object) {
  Found entry = Look(object);
  if (Fails("registry.parent", entry) || !entry.Live()) return {};
  const Entry& parent = entry.Picture().entries[entry.Live()->parentPlace];
  // The root names itself as its parent. Returning an empty object there lets a walk upwards end.
  return parent.id == entry.Id() ? io_object_t() : RegistryAccess::Object(parent.id);
}

// Starts a new iterator each time, so repeated calls give the first child again.
io_registry_entry_t IORegistryEntryGetChildEntry(const io_object_t& object) {
  io_iterator_t children = IORegistryEntryGetChildIterator(object);
  return IOIteratorNext(children);
}

io_iterator_t IORegistryEntryGetChildIterator(const io_object_t& object) {
  Found entry = Look(object);
  if (Fails("registry.children", entry)) return {};
  std::deque<std::uint64_t> ids;
  // A leaf or a terminated entry gets an iterator that yields nothing, whereas a failure gives one
  // without state.
  if (entry.Live()) {
    for (std::size_t child : entry.Live()->children) {
      ids.push_back(entry.Picture().entries[child].id);
    }
  }
  return Iterate(std::move(ids));
}

bool IORegistryEntryInPlane(const io_object_t& object) {
  Found entry = Look(object);
  return entry && entry.Live();
}

Value IORegistryEntryCreateCFProperty(const io_object_t& object, const std::string& key) {
  Found entry = Look(object);
  return entry ? entry.Property(key) : Value();
}

Value IORegistryEntrySearchCFProperty(const io_object_t& object, const std::string& key,
                                      int options) {
  Found entry = Look(object);
  if (!entry) return {};
  Value own = entry.Property(key);
  const Entry* live = entry.Live();
  // The entry's own value comes first. Without options, or without a place in the tree, the search
  // ends here.
  if (own.exists() || options == 0 || !live) return own;

  const std::vector<Entry>& entries = entry.Picture().entries;
  // The live entry lies inside this vector, so the difference of the pointers is its index.
  std::size_t place = static_cast<std::size_t>(live - entries.data());
  // Any other option searches the descendants, which lie directly behind their entry up to its
  // end, exclusive: from place 4 with end 7, places 5 and 6 are read.
  if (options & kIORegistryIterateParents) {
    // The root is its own parent, which stops the climb after its property has been tried.
    while (!own.exists() && entries[place].parentPlace != place) {
      place = entries[place].parentPlace;
      own = registry::PropertyOf(entries[place], key);
    }
  } else {
    while (!own.exists() && ++place < live->end) own = registry::PropertyOf(entries[place], key);
  }
  return own;
}

Value IORegistryEntryCreateCFProperties(const io_object_t& object) {
  Found entry = Look(object);
  return Fails("registry.properties", entry) ? Value() : entry.Properties();
}

}  // namespace mac
