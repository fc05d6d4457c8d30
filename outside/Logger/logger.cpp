// The recording logger: one line per record, appended to a file in the user's home. Every level is
// kept, and a file that cannot be written costs its records, nothing else.

#include "outside/include/Logger.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <ctime>
#include <new>
#include <string>

#include "Dev/Foun/export.h"
#include "Dev/Foun/texts.h"
#include "mac/clock.h"
#include "mac/host.h"
#include "mac/machine/machine.h"

namespace {

// "2026-03-05 09:12:33.123456", local time.
std::string TimeStamp() {
  const auto since1970 = mac::Now().time_since_epoch();
  const time_t seconds = since1970 / std::chrono::seconds(1);
  tm local{};
  localtime_r(&seconds, &local);
  char text[64];
  const size_t length = strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", &local);
  snprintf(text + length, sizeof text - length, ".%06d",
           static_cast<int>(since1970 % std::chrono::seconds(1) / std::chrono::microseconds(1)));
  return text;
}

// A field never breaks its line or column.
std::string Field(const wchar_t* text) {
  std::string field;
  for (const char c : tp_strutils::WideToUTF8(text ? text : L"")) {
    if (c == '\t')
      field += "\\t";
    else if (c == '\n')
      field += "\\n";
    else if (c == '\\')
      field += "\\\\";
    else
      field += c;
  }
  return field;
}

void AppendToFile(const std::string& line) {
  const auto library = mac::UserDirectory(mac::Directory::kLibrary);
  if (!library) return;
  const std::string folder = *library + "/Logs";
  mkdir(folder.c_str(), 0755);
  const int file = open((folder + "/Orvenda Talveron.log").c_str(),
                        O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0644);
  if (file < 0) return;
  // One write, so that the lines of all processes stay whole.
  [[maybe_unused]] const ssize_t written = write(file, line.data(), line.size());
  close(file);
}

class FileLogger : public Logger {
 public:
  void Log(int line, const wchar_t* function, const wchar_t* module, int level,
           const wchar_t* message) override {
    const int error = errno;
    try {
      AppendToFile(TimeStamp() + '\t' + std::to_string(getpid()) + '\t' +
                   std::to_string(syscall(SYS_gettid)) + '\t' + std::to_string(level) + '\t' +
                   Field(module) + '\t' + Field(function) + '\t' + std::to_string(line) + '\t' +
                   Field(message) + '\n');
    } catch (...) {
      // Whoever logs has troubles of its own.
    }
    errno = error;
  }
};

}  // namespace

extern "C" EXPORTED int GetLogger(Logger** out) {
  // Never destroyed: static destructors may still log.
  alignas(FileLogger) static unsigned char place[sizeof(FileLogger)];
  static FileLogger* const logger = new (place) FileLogger;
  static const bool missing = mac::machine::Fault("logger").has_value();
  *out = missing ? nullptr : logger;
  return 1;
}
