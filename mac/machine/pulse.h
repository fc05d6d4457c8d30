// The machine's pulse: the small mapped file `clock`, through which its processes share the time
// and learn without a query that something has happened.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <string>

namespace mac::machine {

// How the machine's time follows from the host's. All in microseconds.
struct Rate {
  std::int64_t host;   // the host's monotonic clock when this rate began
  std::int64_t ticks;  // what had passed on the machine until then, over all its boots
  std::int64_t boot;   // ticks at the last boot
  std::int64_t wall;   // wall clock minus ticks
  std::int64_t speed;
};

// The same, while others may be writing it.
struct SharedRate {
  std::atomic<std::int64_t> host, ticks, boot, wall, speed;

  Rate Get() const;
  void Set(const Rate&);
};

constexpr std::int64_t kFirstUptime = 3'600'000'000;  // a new machine has been up for an hour

struct Pulse {
  std::atomic<std::uint32_t>
      news;  // moves when others may wait for what has changed, and with the clock
  std::atomic<std::uint32_t> turns;  // changes of the clock; the last bit says which rate holds
  SharedRate rates[2];               // so a process that dies while it writes leaves the other
  char hostBoot[40];  // the host's boot id: when the host restarts, so does the machine
};

Pulse& ThePulse();
Rate CurrentRate();
void SetRate(const Rate&);  // inside a change, which keeps writers apart
std::int64_t HostTicks();
std::int64_t Ticks();  // never goes back, not even at a reboot
void Beat();           // wakes all who wait for news

// Waits until `word` no longer is `seen`, at most `limit` of real time (max(): for ever).
void WaitForBeat(std::atomic<std::uint32_t>& word, std::uint32_t seen,
                 std::chrono::microseconds limit);

// The file of a new machine.
void WritePulse(const std::string& path);
// True once after each restart of the host.
bool HostHasRestarted(const std::string& path);

}  // namespace mac::machine
