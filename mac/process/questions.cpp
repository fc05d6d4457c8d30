/*
 * Runs a task within a limit and remembers by question which ones hung, so that others with the
 * same question give up too. The memory is checked before launch and about once a second during
 * the wait, and is shared between threads under the mutex.
 */
#include "mac/questions.h"

#include <map>
#include <mutex>

#include "mac/clock.h"

namespace mac {
namespace {

constexpr std::chrono::minutes kPause{1};

std::mutex mutex;
std::map<std::string, std::chrono::microseconds> hungAt;

bool HasHung(const std::string& question) {
  const std::lock_guard lock(mutex);
  const auto hung = hungAt.find(question);
  // What hung at minute 10 is refused until minute 11.
  return hung != hungAt.end() && Uptime() - hung->second < kPause;
}

// False: it hangs. All who wait for the same answer give up with the first.
bool Ends(NSTask& task, const Deadline& deadline, const std::string& question) {
  while (!task.waitUntilExit(std::chrono::seconds(1))) {
    if (HasHung(question)) return false;
    if (deadline.Left().count() > 0) continue;
    const std::lock_guard lock(mutex);
    // An empty question is never noted, so such tasks do not affect each other.
    if (!question.empty()) hungAt[question] = Uptime();
    return false;
  }
  return true;
}

}  // namespace

bool runToItsEnd(NSTask& task, std::chrono::seconds limit, const std::string& question) {
  const Deadline deadline(limit, clock_inside::kPatience);
  if (HasHung(question) || !task.launch()) return false;
  const bool ended = Ends(task, deadline, question);
  if (!ended) task.endGroup();
  return ended;
}

void forgetThatItHung(const std::string& question) {
  const std::lock_guard lock(mutex);
  hungAt.erase(question);
}

}  // namespace mac
