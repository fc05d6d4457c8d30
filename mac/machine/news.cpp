// Events: one thread per process reads them and tells who listens.
#include <unistd.h>

#include <algorithm>
#include <stdexcept>
#include <thread>

#include "mac/clock.h"
#include "mac/machine/core.h"
#include "mac/machine/log.h"
#include "mac/machine/pulse.h"
#include "mac/machine/transaction.h"

namespace mac::machine {
namespace {

constexpr std::int64_t kKept = 10'000;
constexpr std::chrono::microseconds kLook{250'000};  // a writer may die before it wakes others

// Shared by the reader thread, which tells it, and the handle that Listen returns, which drops it.
struct Listener {
  std::function<void(const std::vector<News>&)> tell;
  std::int64_t last;           // number of the last event that it knows
  // Recursive, because a listener may drop its own handle while it is being told, and the deleter
  // then locks again on the same thread.
  std::recursive_mutex calls;  // held while it is told
  bool dropped = false;
};

using Events = std::vector<std::pair<std::int64_t, News>>;

// Asks SQLite's sequence table, not the events, so the number stands even when old events are
// deleted. It is 0 before the first event.
std::int64_t LastEvent() {
  std::int64_t last = 0;
  ReadAsItStands([&](Database& database) {
    auto rows = database.Run("SELECT seq FROM sqlite_sequence WHERE name = 'event'");
    if (!rows.empty()) last = rows[0][0].asInt();
  });
  return last;
}

// Read does the due work first, so events announced by that work are already among the rows.
Events EventsAfter(std::int64_t number) {
  Events events;
  Read([&](Database& database) {
    for (const Row& row : database.Run(
             "SELECT id, kind, subject, data FROM event WHERE id > ? ORDER BY id", {number})) {
      events.push_back(
          {row[0].asInt(), {row[1].asString(), row[2].asString(), FromJson(row[3].asString())}});
    }
  });
  return events;
}

// The events begin after what the slowest listener knows, so each listener skips its own past.
// With listeners at 5 and 8, both are given 6 onwards, and the second is told only from 9.
void Tell(Listener& listener, const Events& events) {
  std::vector<News> news;
  for (const auto& [number, event] : events) {
    if (number > listener.last) news.push_back(event);
  }
  if (news.empty()) return;
  // Moved on before the call, so a listener that throws is not told the same events again.
  listener.last = events.back().first;
  std::lock_guard lock(listener.calls);
  // Looked at under the lock: once the handle's deleter has returned, no further call can begin.
  if (listener.dropped) return;
  try {
    listener.tell(news);
  } catch (const std::exception& error) {
    Log(std::string("a listener failed: ") + error.what());
  }
}

// Sleeps until something has happened or is due, or `limit` has passed.
void WaitForNews(std::uint32_t seen, std::chrono::microseconds limit) {
  std::int64_t due = TheCore().AsItStands()->due;
  if (due != std::numeric_limits<std::int64_t>::max()) {
    limit =
        std::min<std::chrono::microseconds>(limit, RealTimeUntil(std::chrono::microseconds(due)));
  }
  WaitForBeat(ThePulse().news, seen, std::min(limit, kLook));
}

// All listeners of this process, and the thread that serves them.
class Listeners {
 public:
  void Add(const std::shared_ptr<Listener>& listener) {
    std::lock_guard lock(mutex_);
    // The number is 0 at first, so the first listener starts the thread by the same test. Threads
    // do not survive a fork, so a child needs one of its own.
    if (process_ != getpid()) {  // a forked child hears nothing for its parent
      listeners_.clear();
      process_ = getpid();
      std::thread([this] { Serve(); }).detach();
    }
    listeners_.push_back(listener);
  }

 private:
  void Serve() {
    for (;;) {
      // Taken before the events are read. A beat that comes in between makes the word differ from
      // `seen`, and the wait returns at once instead of missing it.
      std::uint32_t seen = ThePulse().news;
      try {
        TellAll();
        WaitForNews(seen, kLook);
      } catch (const std::exception& error) {
        Log(std::string("events cannot be read: ") + error.what());
        // Without this pause a database that keeps failing would make the loop spin.
        WaitForBeat(ThePulse().news, seen, kLook);
      }
    }
  }

  void TellAll() {
    // These references keep the listeners alive while they are told. The mutex is free again by
    // then, so a callback may itself call Listen.
    std::vector<std::shared_ptr<Listener>> listeners = Living();
    if (listeners.empty()) return;
    std::int64_t known = listeners[0]->last;
    for (const auto& listener : listeners) known = std::min(known, listener->last);
    Events events = EventsAfter(known);
    for (const auto& listener : listeners) Tell(*listener, events);
  }

  std::vector<std::shared_ptr<Listener>> Living() {
    std::lock_guard lock(mutex_);
    std::vector<std::shared_ptr<Listener>> living;
    for (const auto& listener : listeners_) {
      if (auto alive = listener.lock()) living.push_back(alive);
    }
    listeners_.assign(living.begin(), living.end());
    return living;
  }

  std::mutex mutex_;
  std::vector<std::weak_ptr<Listener>> listeners_;
  pid_t process_ = 0;
};

}  // namespace

void Announce(const News& news) {
  Change([&](Database& database) {
    std::int64_t number =
        database
            .Run("INSERT INTO event (time, kind, subject, data) VALUES (?, ?, ?, ?) RETURNING id",
                 {Now().time_since_epoch().count(), news.kind, news.subject, Json(news.data)})[0][0]
            .asInt();
    // Trimming only at each hundredth number keeps most inserts cheap: event 10'100 deletes those
    // up to 100.
    if (number % 100 == 0) database.Run("DELETE FROM event WHERE id <= ?", {number - kKept});
    // The beat follows the commit of the outermost change, when other processes can see the row.
    WakeOthersAfterwards();
  });
}

std::shared_ptr<void> Listen(std::function<void(const std::vector<News>&)> tell) {
  static auto& listeners = *new Listeners;
  auto listener = std::make_shared<Listener>();
  listener->tell = std::move(tell);
  // Fixed before the listener is added, so what is announced in between is still told.
  listener->last = LastEvent();
  listeners.Add(listener);
  // The deleter holds the only lasting reference, since the list keeps weak ones. Dropping the
  // handle therefore ends the listener.
  return std::shared_ptr<void>(listener.get(), [listener](void*) {
    std::lock_guard lock(listener->calls);  // whoever is being told, is told to the end
    listener->dropped = true;
  });
}

bool Await(const std::function<bool()>& holds, Milliseconds limit) {
  if (InTransaction()) throw std::logic_error("a wait inside a transaction");
  Deadline deadline(limit, clock_inside::kPatience);
  for (;;) {
    std::uint32_t seen = ThePulse().news;
    // Settled before the condition is tested, so that it gets one last look after the time has run
    // out.
    bool over = deadline.Left().count() == 0;
    if (holds()) return true;
    if (over) return false;
    WaitForNews(seen, deadline.Left());
  }
}

}  // namespace mac::machine
