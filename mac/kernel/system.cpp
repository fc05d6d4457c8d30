// What the kernel offers beside its classes: tasks, pauses, the log, atomic bits.

#include <cstdarg>
#include <cstdio>

#include "mac/clock.h"
#include "mac/kernel/inside.h"
#include "mac/machine/log.h"

namespace mac::kernel {

struct task {};
namespace {
task kernel, program;
}
task* const kernel_task = &kernel;
task* current_task() { return &program; }

void IOSleep(unsigned milliseconds) { Sleep(std::chrono::milliseconds(milliseconds)); }

void IOLog(const char* format, ...) {
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  std::string line = text;
  if (!line.empty() && line.back() == '\n') line.pop_back();
  machine::Log(line, "kernel");
}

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
