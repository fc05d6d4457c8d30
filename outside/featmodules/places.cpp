#include "outside/featmodules/places.h"

#include <algorithm>

#include "mac/registry.h"

namespace {

constexpr size_t kMost = 255;  // an index is one byte, and 255 means "none"

}  // namespace

bool IsInRegistry(uint64_t entry) {
  return static_cast<bool>(mac::IOServiceGetMatchingService(mac::IORegistryEntryIDMatching(entry)));
}

std::optional<unsigned> Places::Find(uint64_t disk) const {
  for (unsigned i = 0; i < places_.size(); ++i) {
    if (places_[i].disk == disk) return i;
  }
  return std::nullopt;
}

std::optional<unsigned> Places::Give(uint64_t disk, const std::optional<Identity>& drive) {
  const auto isIts = [&](const Place& place) {
    return drive && place.drive == drive && !IsInRegistry(place.disk);
  };
  auto place = std::find_if(places_.begin(), places_.end(), isIts);
  if (place == places_.end() && places_.size() < kMost) place = places_.emplace(place);
  if (place == places_.end()) {
    place = std::min_element(
        places_.begin(), places_.end(),
        [](const auto& one, const auto& other) { return one.lastSeen < other.lastSeen; });
    if (place->lastSeen == scan_) return std::nullopt;
  }
  *place = {disk, drive, scan_};
  return static_cast<unsigned>(place - places_.begin());
}

std::optional<Identity> Places::Who(unsigned index) const {
  return index < places_.size() ? places_[index].drive : std::nullopt;
}
