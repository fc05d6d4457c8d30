#include "mac/questions.h"

#include <map>
#include <mutex>

#include "mac/clock.h"

namespace mac {
namespace {

constexpr std::chrono::minutes kPause{1};

std::mutex mutex;
std::map<std::string, std::chrono::microseconds> hungAt;

bool HasHung(const std::string& what) {
  const std::lock_guard lock(mutex);
  const auto hung = hungAt.find(what);
  return hung != hungAt.end() && Uptime() - hung->second < kPause;
}

// False: it hangs. All who wait for the same thing give up with the first.
bool Ends(NSTask& task, const Deadline& deadline, const std::string& what) {
  while (!task.waitUntilExit(std::chrono::seconds(1))) {
    if (HasHung(what)) return false;
    if (deadline.Left().count() > 0) continue;
    const std::lock_guard lock(mutex);
    hungAt[what] = Uptime();
    return false;
  }
  return true;
}

}  // namespace

bool runToItsEnd(NSTask& task, std::chrono::seconds limit, std::string what) {
  if (what.empty()) {
    what = task.launchPath;
    for (const std::string& argument : task.arguments) what += ' ' + argument;
  }
  const Deadline deadline(limit, clock_inside::kPatience);
  if (HasHung(what) || !task.launch()) return false;
  const bool ended = Ends(task, deadline, what);
  if (!ended) task.endGroup();
  return ended;
}

void forgetThatItHung(const std::string& what) {
  const std::lock_guard lock(mutex);
  hungAt.erase(what);
}

}  // namespace mac
