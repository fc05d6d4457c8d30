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

}  // namespace

bool runToItsEnd(NSTask& task, std::chrono::seconds limit, std::string what) {
  if (what.empty()) {
    what = task.launchPath;
    for (const std::string& argument : task.arguments) what += ' ' + argument;
  }
  if (HasHung(what) || !task.launch()) return false;
  if (task.waitUntilExit(limit)) return true;
  task.endGroup();
  const std::lock_guard lock(mutex);
  hungAt[what] = Uptime();
  return false;
}

}  // namespace mac
