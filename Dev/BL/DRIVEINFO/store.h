// Records by number, with a lock of their own. It is held only to look up, to copy and to replace,
// never while a drive or the host is asked.

#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <utility>

template <class Record>
class Store {
 public:
  using Records = std::map<uint64_t, Record>;

  // In place of the one that stood there.
  void Put(uint64_t number, Record record) {
    Use([&](Records& records) { records.insert_or_assign(number, std::move(record)); });
  }
  void Erase(uint64_t number) {
    Use([&](Records& records) { records.erase(number); });
  }

  // A copy.
  std::optional<Record> Find(uint64_t number) const {
    const std::lock_guard lock(mutex_);
    const auto found = records_.find(number);
    return found == records_.end() ? std::nullopt : std::optional<Record>(found->second);
  }

  // Calls `use` with all of them, locked.
  template <class Function>
  auto Use(Function&& use) {
    const std::lock_guard lock(mutex_);
    return std::forward<Function>(use)(records_);
  }

 private:
  mutable std::mutex mutex_;
  Records records_;
};
