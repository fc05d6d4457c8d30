#include "Dev/Foun/together.h"

#include <pthread.h>
#include <sched.h>

#include <future>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"

void RunTogether(const wchar_t* module, const std::vector<std::function<void()>>& jobs) {
  std::vector<std::future<bool>> running;
  running.reserve(jobs.size());
  for (const auto& job : jobs) {
    // `deferred`: without a thread for it, the job waits until it is waited for.
    running.push_back(std::async(std::launch::async | std::launch::deferred, [module, &job] {
      OSAL::SystemUtilsImplMac::SetThreadPriority(pthread_self(),
                                                  sched_get_priority_max(SCHED_OTHER));
      return AtBoundary(module, "RunTogether", job);
    }));
  }
  for (const auto& job : running) job.wait();
}
