/*
 * Formats a message with the local time, sender and process id and appends it to the log with a
 * single write.
 */
#include "mac/machine/log.h"

#include <algorithm>
#include <cerrno>
#include <ctime>

#include "mac/clock.h"
#include "mac/machine/files.h"
#include "mac/machine/machine.h"

namespace mac::machine {

void Log(const std::string& text, const char* sender) noexcept {
  // Put back at the end, so a caller may log before it looks at errno.
  int error = errno;
  try {
    std::time_t now = std::chrono::system_clock::to_time_t(Now());
    std::tm parts;
    char date[32];
    std::strftime(date, sizeof date, "%F %T ", localtime_r(&now, &parts));
    std::string line = date + std::string(sender) + "[" + std::to_string(getpid()) + "]: " + text;
    // A text of several lines must still make one log line.
    std::replace(line.begin(), line.end(), '\n', ' ');
    line += '\n';
    Descriptor file(open((Folder() + "/log/system.log").c_str(),
                         O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0644));
    [[maybe_unused]] ssize_t written = write(file.Number(), line.data(), line.size());
  } catch (...) {
  }
  errno = error;
}

}  // namespace mac::machine
