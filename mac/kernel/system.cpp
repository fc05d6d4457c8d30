// What the kernel offers beside its classes: tasks, pauses, the log, atomic bits.

#include <fcntl.h>
#include <unistd.h>

#include <cstdarg>
#include <cstdio>
#include <ctime>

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

void IOLog(const char* format, ...) {
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);

  std::time_t now = std::chrono::system_clock::to_time_t(Now());
  std::tm time{};
  localtime_r(&now, &time);
  char line[1100];
  std::size_t length = std::strftime(line, sizeof line, "%Y-%m-%d %H:%M:%S", &time);
  length += std::snprintf(line + length, sizeof line - length, " kernel[0] %s", text);
  if (line[length - 1] != '\n') line[length++] = '\n';

  int log = open((machine::Folder() + "/log/system.log").c_str(),
                 O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644);
  if (log < 0) return;
  [[maybe_unused]] ssize_t written = write(log, line, length);  // whole, or not at all
  close(log);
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
