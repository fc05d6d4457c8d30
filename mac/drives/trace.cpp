#include "mac/drives/trace.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <stdexcept>

#include "mac/clock.h"

namespace mac::drives {
namespace {

constexpr std::uint64_t kKept = 1000;

// The file: this head, then a ring of entries.
struct Head {
  std::uint64_t noted = 0;  // commands since the drive was made
  Use use;
};
struct Entry {
  std::int64_t time;
  std::uint64_t length;
  char road[8];
  std::uint8_t commandLength;
  std::uint8_t command[64];
  char outcome[47];
};

// The file with its head, locked against other threads and processes.
class Log {
 public:
  explicit Log(const std::string& drive)
      : file_(open((machine::Folder() + "/disks/" + drive + ".log").c_str(),
                   O_RDWR | O_CREAT | O_CLOEXEC, 0666)) {
    if (file_ < 0) throw std::runtime_error("no log for drive " + drive);
    flock(file_, LOCK_EX);
    if (pread(file_, &head, sizeof head, 0) != sizeof head) head = {};
  }
  ~Log() { close(file_); }
  Log(const Log&) = delete;

  void Keep() { Put(&head, sizeof head, 0); }
  void Put(const Entry& entry) { Put(&entry, sizeof entry, Place(head.noted++)); }
  Entry Get(std::uint64_t number) {
    Entry entry{};
    if (pread(file_, &entry, sizeof entry, Place(number)) != sizeof entry) entry = {};
    return entry;
  }

  Head head;

 private:
  static off_t Place(std::uint64_t number) { return sizeof(Head) + number % kKept * sizeof(Entry); }
  void Put(const void* data, std::size_t length, off_t place) {
    if (pwrite(file_, data, length, place) != static_cast<ssize_t>(length)) {
      throw std::runtime_error("a drive's log cannot be written");
    }
  }
  int file_;
};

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
  Log log(drive);
  log.Put(entry);
  log.Keep();
}

Value Trace(const std::string& drive) {
  Log log(drive);
  Value lines = Value::array();
  for (std::uint64_t n = log.head.noted - std::min(log.head.noted, kKept); n < log.head.noted;
       ++n) {
    const Entry entry = log.Get(n);
    lines.add(Value::dictionary({{"time", entry.time},
                                 {"road", entry.road},
                                 {"command", Hex(entry.command, entry.commandLength)},
                                 {"length", entry.length},
                                 {"outcome", entry.outcome}}));
  }
  return lines;
}

Use UseOf(const std::string& drive) { return Log(drive).head.use; }

void Count(const std::string& drive, const Use& more) {
  Log log(drive);
  Use& use = log.head.use;
  use = {use.sectorsRead + more.sectorsRead, use.sectorsWritten + more.sectorsWritten,
         use.reads + more.reads, use.writes + more.writes};
  log.Keep();
}

void RestartUse(const std::string& drive) {
  Log log(drive);
  log.head.use = {};
  log.Keep();
}

std::uint64_t HoursOn(const Drive& drive) {
  using std::chrono::hours;
  const auto on = Uptime() - std::chrono::microseconds(drive["power.on"].asInt());
  return drive.Number("hours") +
         std::max<std::int64_t>(0, std::chrono::duration_cast<hours>(on).count());
}

std::uint64_t Written(const Drive& drive) {
  return drive.Number("written") + UseOf(drive.Name()).sectorsWritten;
}

}  // namespace mac::drives
