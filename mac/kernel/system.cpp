// What the kernel offers beside its classes: tasks, pauses, the log, atomic bits.

#include <unistd.h>

#include <cstdarg>
#include <cstdio>

#include "mac/clock.h"
#include "mac/kernel/inside.h"
#include "mac/machine/machine.h"

namespace mac::kernel {

struct task {};
namespace {
task kernel, program;
}
task* const kernel_task = &kernel;
task* current_task() { return &program; }

void IOSleep(unsigned milliseconds) { Sleep(std::chrono::milliseconds(milliseconds)); }

bool OSTestAndSet(std::uint32_t bit, volatile std::uint8_t* byte) {
  std::uint8_t mask = static_cast<std::uint8_t>(0x80 >> bit % 8);
  return __atomic_fetch_or(byte + bit / 8, mask, __ATOMIC_SEQ_CST) & mask;
}
bool OSTestAndClear(std::uint32_t bit, volatile std::uint8_t* byte) {
  std::uint8_t mask = static_cast<std::uint8_t>(0x80 >> bit % 8);
  return !(__atomic_fetch_and(byte + bit / 8, static_cast<std::uint8_t>(~mask), __ATOMIC_SEQ_CST) &
           mask);
}

}  // namespace mac::kernel
