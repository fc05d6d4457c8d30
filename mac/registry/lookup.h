// Entries as the registry's face sees them: live ones in the present picture, and those that have
// gone, which answer for good.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "mac/disks/picture.h"
#include "mac/registry.h"

namespace mac {

// What an iterator yields, and whether it has been drained.
struct IteratorState {
  std::mutex mutex;
  std::deque<std::uint64_t> entries;
  bool drained = false;
};

struct RegistryAccess {
  static io_object_t Object(std::uint64_t id) {
    io_object_t object;
    object.id_ = id;
    return object;
  }
  static std::uint64_t Id(const io_object_t& object) { return object.id_; }
  static io_iterator_t Iterator(std::shared_ptr<IteratorState> state) {
    io_iterator_t iterator;
    iterator.state_ = std::move(state);
    return iterator;
  }
  static IteratorState* State(const io_iterator_t& iterator) { return iterator.state_.get(); }
  static IONotificationPortRef Port(std::shared_ptr<NotificationPortState> state) {
    IONotificationPortRef port;
    port.state_ = std::move(state);
    return port;
  }
  static NotificationPortState* State(const IONotificationPortRef& port) {
    return port.state_.get();
  }
};

}  // namespace mac

namespace mac::registry {

// One entry, live or terminated. Holds what it shows.
class Found {
 public:
  explicit Found(std::uint64_t id);
  Found(disks::PicturePtr picture, const disks::Entry& live)
      : id_(live.id), picture_(std::move(picture)), live_(&live) {}

  explicit operator bool() const { return id_ != 0; }
  std::uint64_t Id() const { return id_; }
  const disks::Entry* Live() const { return live_; }  // null: terminated
  const disks::Picture& Picture() const { return *picture_; }
  const std::string& ClassName() const;
  Value Property(const std::string& key) const;
  Value Properties() const;

 private:
  std::uint64_t id_ = 0;
  disks::PicturePtr picture_;
  const disks::Entry* live_ = nullptr;
  std::shared_ptr<const disks::PastEntry> past_;
};

// A property of a live entry. Those that follow a key of the machine are always its present value.
Value PropertyOf(const disks::Entry&, const std::string& key);

// Whether the entry satisfies every key of a matching dictionary.
bool Matches(const Found&, const Value& matching);

// The class that faults of matching and notifications are narrowed to; "" when none is asked for.
std::string ClassAsked(const Value& matching);

}  // namespace mac::registry
