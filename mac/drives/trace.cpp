#include "mac/drives/trace.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <stdexcept>

#include "mac/clock.h"
#include "mac/machine/files.h"
#include "mac/machine/pulse.h"

namespace mac::drives {
namespace {

constexpr std::uint64_t kKept = 1000;

struct Entry {
  std::int64_t time;
  std::uint64_t length;
  char road[8];
  std::uint8_t commandLength;
  std::uint8_t command[64];
  char outcome[47];
};
struct Place {
  std::atomic<std::uint64_t> number;  // of the entry, from 1; set when it is complete
  Entry entry;
};

// The file, which all processes map: a drive is read too often for a call of the host each time.
struct Log {
  std::atomic<std::uint64_t> noted;  // commands since the drive was made
  std::atomic<std::uint64_t> sectorsRead, sectorsWritten, reads, writes;
  Place ring[kKept];
};

Log* Map(const std::string& path) {
  const machine::Descriptor file(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666));
  if (!file || posix_fallocate(file.Number(), 0, sizeof(Log)) != 0) {
    throw std::runtime_error("cannot write " + path);
  }
  return static_cast<Log*>(machine::MapShared(file, sizeof(Log)));
}

// It lasts as long as the machine, and a process has only one machine.
Log& LogOf(const std::string& drive) {
  static std::mutex& mutex = *new std::mutex;
  static auto& logs = *new std::map<std::string, Log*>;
  std::lock_guard lock(mutex);
  Log*& log = logs[drive];
  if (!log) log = Map(machine::Folder() + "/disks/" + drive + ".log");
  return *log;
}

}  // namespace

void Note(const std::string& drive, const std::string& road, const Bytes& command,
          std::uint64_t length, const std::string& outcome) {
  Entry entry{};
  entry.time = Now().time_since_epoch().count();
  entry.length = length;
  road.copy(entry.road, sizeof entry.road - 1);
  entry.commandLength = static_cast<std::uint8_t>(std::min(sizeof entry.command, command.size()));
  std::copy_n(command.begin(), entry.commandLength, entry.command);
  outcome.copy(entry.outcome, sizeof entry.outcome - 1);

  Log& log = LogOf(drive);
  const std::uint64_t number = log.noted++;
  Place& place = log.ring[number % kKept];
  place.number = 0;
  place.entry = entry;
  place.number = number + 1;
}

Value Trace(const std::string& drive) {
  const Log& log = LogOf(drive);
  Value lines = Value::array();
  const std::uint64_t end = log.noted;
  for (std::uint64_t n = end - std::min(end, kKept); n < end; ++n) {
    const Place& place = log.ring[n % kKept];
    if (place.number != n + 1) continue;  // being written
    const Entry entry = place.entry;
    lines.add(Value::dictionary({{"time", entry.time},
                                 {"road", entry.road},
                                 {"command", Hex(entry.command, entry.commandLength)},
                                 {"length", entry.length},
                                 {"outcome", entry.outcome}}));
  }
  return lines;
}

Use UseOf(const std::string& drive) {
  const Log& log = LogOf(drive);
  return {log.sectorsRead, log.sectorsWritten, log.reads, log.writes};
}

void Count(const std::string& drive, const Use& more) {
  Log& log = LogOf(drive);
  log.sectorsRead += more.sectorsRead;
  log.sectorsWritten += more.sectorsWritten;
  log.reads += more.reads;
  log.writes += more.writes;
}

void RestartUse(const std::string& drive) {
  Log& log = LogOf(drive);
  log.sectorsRead = log.sectorsWritten = log.reads = log.writes = 0;
}

std::uint64_t HoursOn(const Drive& drive) {
  using std::chrono::hours;
  const std::chrono::microseconds on(machine::Ticks() - drive["power.on"].asInt());
  return drive.Number("hours") +
         std::max<std::int64_t>(0, std::chrono::duration_cast<hours>(on).count());
}

std::uint64_t Written(const Drive& drive) {
  return drive.Number("written") + UseOf(drive.Name()).sectorsWritten;
}

}  // namespace mac::drives
