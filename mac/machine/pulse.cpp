/*
 * Keeps time and wakes sleepers through a file that processes map into memory. SetRate fills the
 * rate slot not in use and then moves `turns`; CurrentRate copies the slot in use and checks
 * `turns` again, so readers need no lock. Ticks applies that rate to the host's monotonic clock,
 * and Beat moves the word on which WaitForBeat sleeps.
 */
#include "mac/machine/pulse.h"

#include <linux/futex.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <climits>
#include <cstring>
#include <fstream>
#include <stdexcept>

#include "mac/machine/files.h"
#include "mac/machine/machine.h"

namespace mac::machine {
namespace {

std::string HostBoot() {
  const std::string id = ReadFile("/proc/sys/kernel/random/boot_id").value_or("");
  return id.substr(0, id.find('\n'));
}

Pulse* Map(const std::string& path) {
  return static_cast<Pulse*>(
      MapShared(Descriptor(open(path.c_str(), O_RDWR | O_CLOEXEC)), sizeof(Pulse)));
}

// The word moves first, so a thread about to sleep on the old value is turned away by the kernel.
void Wake(std::atomic<std::uint32_t>& word) {
  word.fetch_add(1);
  syscall(SYS_futex, &word, FUTEX_WAKE, INT_MAX, nullptr, nullptr, 0);
}

}  // namespace

// Whoever reads looks at `turns` once more.
Rate SharedRate::Get() const {
  constexpr auto any = std::memory_order_relaxed;
  return {host.load(any), ticks.load(any), boot.load(any), wall.load(any), speed.load(any)};
}

void SharedRate::Set(const Rate& rate) {
  host = rate.host;
  ticks = rate.ticks;
  boot = rate.boot;
  wall = rate.wall;
  speed = rate.speed;
}

Pulse& ThePulse() {
  static Pulse* pulse = Map(Folder() + "/clock");
  return *pulse;
}

Rate CurrentRate() {
  Pulse& pulse = ThePulse();
  for (;;) {
    std::uint32_t turn = pulse.turns.load();
    Rate rate = pulse.rates[turn & 1].Get();
    std::atomic_thread_fence(std::memory_order_acquire);
    // If `turns` has moved, a later change may have overwritten the slot during the copy.
    if (pulse.turns.load() == turn) return rate;
  }
}

void SetRate(const Rate& rate) {
  Pulse& pulse = ThePulse();
  // With `turns` at 4, slot 0 holds and slot 1 is filled; moving to 5 switches over.
  pulse.rates[(pulse.turns.load() + 1) & 1].Set(rate);
  Wake(pulse.turns);
  Beat();
}

std::int64_t HostTicks() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return now.tv_sec * 1'000'000 + now.tv_nsec / 1000;
}

std::int64_t Ticks() {
  Rate rate = CurrentRate();
  // With 1000 ticks at the start, 50 host microseconds since and speed 2, this gives 1100.
  return rate.ticks + (HostTicks() - rate.host) * rate.speed;
}

void Beat() { Wake(ThePulse().news); }

void WaitForBeat(std::atomic<std::uint32_t>& word, std::uint32_t seen,
                 std::chrono::microseconds limit) {
  if (limit.count() <= 0) return;
  timespec time{limit.count() / 1'000'000, limit.count() % 1'000'000 * 1000};
  bool forever = limit == std::chrono::microseconds::max();
  // May also return early, for instance on a signal, so callers test their condition again.
  syscall(SYS_futex, &word, FUTEX_WAIT, seen, forever ? nullptr : &time, nullptr, 0);
}

void WritePulse(const std::string& path) {
  std::int64_t wall = std::chrono::duration_cast<std::chrono::microseconds>(
                          std::chrono::system_clock::now().time_since_epoch())
                          .count();
  Pulse pulse{};
  // `turns` is 0 in the new file, so slot 0 holds.
  pulse.rates[0].Set({HostTicks(), kFirstUptime, 0, wall - kFirstUptime, 1});
  std::strncpy(pulse.hostBoot, HostBoot().c_str(), sizeof pulse.hostBoot - 1);
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&pulse), sizeof pulse);
  if (!file.flush()) throw std::runtime_error("cannot write " + path);
}

bool HostHasRestarted(const std::string& path) {
  Pulse* pulse = Map(path);
  bool restarted = HostBoot() != pulse->hostBoot;
  munmap(pulse, sizeof *pulse);
  return restarted;
}

}  // namespace mac::machine
