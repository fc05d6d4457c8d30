/*
 * Answers for the class and properties of a registry entry and tests entries against matching
 * dictionaries. A Found looks for its id in the present picture first and among the past entries
 * second, and keeps hold of whichever it used. Live entries combine stored properties with some
 * computed from the machine's settings at each reading, while past ones answer from what was
 * stored.
 */
#include "mac/registry/lookup.h"

#include <unordered_map>

#include "mac/registry/classes.h"

namespace mac::registry {
namespace {

using disks::Entry;
using disks::PastEntry;

// ---- Properties that follow a key of the machine ----

enum class Form { Text, Bytes, Unmap };
// The class is compared exactly, so a row for AppleAPFSMedia does nothing for an AppleAPFSVolume.
struct Followed {
  const char *className, *property, *key;
  Form form;
};
constexpr Followed kFollowed[] = {
    {"IOPlatformExpertDevice", "manufacturer", "platform.manufacturer", Form::Bytes},
    {"IOPlatformExpertDevice", "model", "platform.model", Form::Bytes},
    {"IOPlatformExpertDevice", "version", "platform.version", Form::Bytes},
    {"IOPlatformExpertDevice", "product-name", "platform.product", Form::Bytes},
    {"IOPlatformExpertDevice", "IOPlatformUUID", "platform.uuid", Form::Text},
    {"IOPlatformExpertDevice", "IOPlatformSerialNumber", "platform.serial", Form::Text},
    {"AppleAPFSMedia", "IOStorageFeatures", "trim", Form::Unmap},
};

// A setting that does not exist makes the property absent, not empty.
Value Present(const Followed& followed) {
  Value value = machine::Setting(followed.key);
  if (!value.exists()) return value;
  switch (followed.form) {
    case Form::Bytes:
      // The terminating zero belongs to the data: "abc" gives four bytes.
      return Value::data(value.asString() + '\0');
    case Form::Unmap:
      return Value::dictionary({{"Unmap", value.asBool()}});
    default:
      return value;
  }
}

// What was removed by hand does not follow its key any more.
bool Removed(const Entry& entry, const std::string& property) {
  // A removal is a member whose value does not exist. Only find tells it from a property that was
  // never changed.
  const auto& byHand = entry.changes["property"].members();
  auto found = byHand.find(property);
  return found != byHand.end() && !found->second.exists();
}

// Terminated entries never change, so one look at the tables is enough.
std::shared_ptr<const PastEntry> Remembered(std::uint64_t id) {
  constexpr std::size_t kMost = 1000;
  static std::mutex& mutex = *new std::mutex;
  static auto& known = *new std::unordered_map<std::uint64_t, std::shared_ptr<const PastEntry>>;
  {
    std::lock_guard lock(mutex);
    if (auto found = known.find(id); found != known.end()) return found->second;
  }
  // Read without the lock, so two threads may both fetch the same id; the later one just replaces
  // the entry.
  auto past = std::make_shared<const PastEntry>(disks::Past(id));
  // An unknown id is not remembered, so the next question looks again.
  if (past->id == 0) return nullptr;
  std::lock_guard lock(mutex);
  // Emptying the map leaves entries in use alive, since each Found shares ownership of its own.
  if (known.size() >= kMost) known.clear();
  known[id] = past;
  return past;
}

// The provider class matches through ancestors, so IOMedia finds an AppleAPFSVolume. Other keys
// need equal values, except idProductArray, where one equal element is enough and an empty list
// matches nothing.
bool MatchesKey(const Found& entry, const std::string& key, const Value& wanted) {
  if (key == "IOProviderClass") return Conforms(entry.ClassName(), wanted.asString());
  if (key == "IORegistryEntryID") return entry.Id() == wanted.asUInt();
  if (key == "idProductArray") {
    const Value product = entry.Property("idProduct");
    for (const Value& id : wanted.items()) {
      if (product.exists() && product == id) return true;
    }
    return false;
  }
  const Value own = entry.Property(key);
  return own.exists() && own == wanted;
}

}  // namespace

// An id found in neither place leaves id_ at 0 and past_ null. Test the object before asking for
// its class or properties, which would dereference that null.
Found::Found(std::uint64_t id) {
  if (id == 0) return;
  picture_ = disks::Now();
  live_ = picture_->ById(id);
  if (!live_) past_ = Remembered(id);
  if (live_ || past_) id_ = id;
}

const std::string& Found::ClassName() const { return live_ ? live_->className : past_->className; }

Value Found::Property(const std::string& key) const {
  return live_ ? PropertyOf(*live_, key) : past_->properties[key];
}

Value Found::Properties() const {
  if (!live_) return past_->properties;
  Value properties = live_->properties;
  for (const Followed& followed : kFollowed) {
    // Same precedence as in PropertyOf: a stored value wins, then a removal, then the setting.
    // Change both together.
    if (live_->className != followed.className || properties[followed.property].exists() ||
        Removed(*live_, followed.property)) {
      continue;
    }
    Value value = Present(followed);
    if (value.exists()) properties.set(followed.property, std::move(value));
  }
  return properties;
}

Value PropertyOf(const Entry& entry, const std::string& key) {
  const Value& own = entry.properties[key];
  if (own.exists() || Removed(entry, key)) return own;
  for (const Followed& followed : kFollowed) {
    if (key == followed.property && entry.className == followed.className) return Present(followed);
  }
  return {};
}

// An empty dictionary matches every entry.
bool Matches(const Found& entry, const Value& matching) {
  for (const auto& [key, wanted] : matching.members()) {
    if (!MatchesKey(entry, key, wanted)) return false;
  }
  return true;
}

std::string ClassAsked(const Value& matching) { return matching["IOProviderClass"].asString(); }

}  // namespace mac::registry
