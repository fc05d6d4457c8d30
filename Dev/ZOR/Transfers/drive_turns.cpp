#include "Dev/ZOR/Transfers/drive_turns.h"

#include <algorithm>
#include <condition_variable>
#include <list>
#include <mutex>
#include <new>
#include <thread>

#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/ZOR/ZORCommon/drive_address.h"
#include "mac/clock.h"

namespace {

constexpr std::chrono::seconds kLongestWait{30};

// A thread that has a drive, or waits for it.
struct Place {
  uint64_t drive;
  std::thread::id thread;
  unsigned turns;
  bool isSlow = false;  // runs a command that others wait for, however long it takes
};

struct Queue {
  std::mutex guard;
  std::condition_variable moved;
  std::list<Place> places;  // who stands first for a drive has it
};

// Never destroyed: somebody may still wait when the process ends.
Queue& TheQueue() {
  alignas(Queue) static std::byte room[sizeof(Queue)];
  static Queue& queue = *new (room) Queue;
  return queue;
}

// The registry entry by which a drive is known to all: texts and disk numbers differ or change.
uint64_t EntryOf(const std::string& path) {
  for (const char* key : {"entry_id:", "smart_if_id:"}) {
    if (const uint64_t id = RegistryId(path.c_str(), key).value_or(0)) return id;
  }
  return mac::IORegistryEntryGetRegistryEntryID(DiskAt(path));
}

class DriveTurn : public IDriveTurn {
 public:
  explicit DriveTurn(std::list<Place>::iterator place) : place_(place) {}
  ~DriveTurn() override {
    Queue& queue = TheQueue();
    {
      const std::lock_guard lock(queue.guard);
      if (--place_->turns != 0) return;
      queue.places.erase(place_);
    }
    queue.moved.notify_all();
  }
  void Release() override { delete this; }

 private:
  const std::list<Place>::iterator place_;
};

void MarkSlow(bool isSlow) {
  Queue& queue = TheQueue();
  {
    const std::lock_guard lock(queue.guard);
    for (Place& place : queue.places) {
      if (place.thread == std::this_thread::get_id()) place.isSlow = isSlow;
    }
  }
  queue.moved.notify_all();
}

}  // namespace

CommandInTurn::CommandInTurn(unsigned timeout)
    : isSlow_(std::chrono::seconds(timeout) > kLongestWait) {
  if (isSlow_) MarkSlow(true);
}
CommandInTurn::~CommandInTurn() {
  if (isSlow_) MarkSlow(false);
}

IDriveTurn* TakeTurnAt(const std::string& devicePath) {
  const uint64_t drive = EntryOf(devicePath);
  const auto thread = std::this_thread::get_id();
  Queue& queue = TheQueue();
  auto& places = queue.places;

  std::unique_lock lock(queue.guard);
  const auto first = [&] {
    return std::find_if(places.begin(), places.end(),
                        [&](const Place& place) { return place.drive == drive; });
  };
  auto place = first();
  if (place == places.end() || place->thread != thread) {
    place = places.insert(places.end(), {drive, thread, 0});
    const auto isSlow = [&] { return first()->isSlow; };
    // Nobody's patience counts while a slow command runs, which ends by its own timeout. All others
    // get `kLongestWait` to leave, anew after each slow command that begins meanwhile.
    do {
      queue.moved.wait(lock, [&] { return !isSlow(); });
      mac::AwaitOther(queue.moved, lock, kLongestWait,
                      [&] { return first() == place || isSlow(); });
    } while (isSlow());
    if (first() != place) {
      places.erase(place);
      lock.unlock();
      TP_LOG_AS("TakeTurn", L"SILUX", Failure, L"Drive stays in use: " << devicePath);
      return nullptr;
    }
  }
  ++place->turns;
  return new DriveTurn(place);
}
