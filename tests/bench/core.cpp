/*
 * Gives the calls on the modelled Mac that are to be timed, each beside a basic operation of the
 * host. Every function here returns the closure that is timed, so whatever it does before
 * returning stays out of the measured call. The table at the end hands them over when it is
 * constructed, and its second column must match the name of a measurement of the host.
 */
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <condition_variable>
#include <mutex>

#include "bench.h"
#include "mac/clock.h"
#include "mac/machine/machine.h"
#include "mac/machine/places.h"

namespace bench {
namespace {

namespace machine = mac::machine;

std::function<void()> Key() {
  return [] { machine::Setting("os.version"); };
}

std::function<void()> FaultThatIsOff() {
  return [] { machine::Fault("client.call", {"system"}); };
}

std::function<void()> Time() {
  return [] { mac::Now(); };
}

std::function<void()> Transaction() {
  return [] {
    machine::Read([](machine::Database& database) {
      database.Run("SELECT value FROM setting WHERE key = 'tag'");
    });
  };
}

std::function<void()> SmallChange() {
  return [] { machine::Set("bench", 1); };
}

std::function<void()> EventHeard() {
  struct Heard {
    std::mutex mutex;
    std::condition_variable changed;
    int sent = 0, count = 0;
    std::shared_ptr<void> listening;
  };
  // On the heap and not freed, as the listener and the returned closure both use it after this
  // function has ended.
  auto& heard = *new Heard;
  heard.listening = machine::Listen([&](const std::vector<machine::News>& news) {
    std::lock_guard lock(heard.mutex);
    // One call can bring several events, so their number is added and not just 1.
    heard.count += static_cast<int>(news.size());
    heard.changed.notify_all();
  });
  return [&] {
    // Announced before taking the lock, which the listener needs too. If the event is heard before
    // the wait begins, count and sent are already equal and the wait ends at once.
    machine::Announce({"bench", "", {}});
    std::unique_lock lock(heard.mutex);
    ++heard.sent;
    heard.changed.wait(lock, [&] { return heard.count == heard.sent; });
  };
}

std::function<void()> ProgramOfTheSystem() {
  return [] {
    // Static, so that only the first call builds the text.
    static const std::string path = std::string(machine::kProgramLinks) + "/bin/sleep";
    // Arrays, because posix_spawn wants changeable characters and literals aren't.
    char name[] = "sleep", time[] = "0";
    char* arguments[] = {name, time, nullptr};
    pid_t child;
    if (posix_spawn(&child, path.c_str(), nullptr, nullptr, arguments, environ) != 0) std::abort();
    // Includes the program's end in the time, and leaves no zombie behind.
    waitpid(child, nullptr, 0);
  };
}

const Measurements kCore = {
    {"key of the machine", "SQLite read", Key},
    {"fault that is off", "SQLite read", FaultThatIsOff},
    {"time of the machine", "SQLite read", Time},
    {"read transaction", "SQLite read", Transaction},
    {"change of a key", "4 KiB pread", SmallChange},
    {"event, heard by a listener", "socket round trip", EventHeard},
    {"program of the system", "fork and exec", ProgramOfTheSystem},
};

}  // namespace
}  // namespace bench
