// The export of the library, and how runs are started and stopped.

#include <algorithm>
#include <cerrno>

#include "Dev/BL/BENCHLOGIC/benchmark_manager.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/host.h"

extern "C" EXPORTED IPBM* CreateNew_PBMgr() {
  return AtBoundary(kModule, __func__, static_cast<IPBM*>(nullptr),
                    []() -> IPBM* { return new PerfBenchManager; });
}

void PerfBenchManager::Init() {
  AwaitWorkers();
  fioProcesses_.clear();
  status_ = ePB_ERR_NONE;  // only now: a stopped run must still see that it is
}

void PerfBenchManager::Release() {
  AwaitWorkers();
  delete this;
}

// The final results may be answered with the next run: there is one more to wait for then. Their
// own thread, if it is the one that waits, is left to the next join.
void PerfBenchManager::AwaitWorkers() {
  for (;;) {
    std::thread next;
    {
      const std::lock_guard lock(mutex_);
      const auto other = std::find_if(workers_.begin(), workers_.end(), [](const auto& worker) {
        return worker.get_id() != std::this_thread::get_id();
      });
      if (other == workers_.end()) return;
      next = std::move(*other);
      workers_.erase(other);
    }
    next.join();
  }
}

void PerfBenchManager::StartBenchmark() {
  if (!OSAL::SystemUtilsImplMac::SetProcessPriority(0, 0)) {
    TP_LOG(kModule, Failure, L"Failed to Set priority class with error [" << errno << L"]");
  }
  const std::lock_guard lock(mutex_);
  workers_.emplace_back([this] { StartBenchmarkWorker(); });
}

ePB_ERR_STATUS PerfBenchManager::GetErrStatus() {
  return telling_ == std::this_thread::get_id() ? ePB_ERR_TEST_DONE : status_.load();
}

void PerfBenchManager::StopBenchmark(bool stop) {
  if (!stop) return;
  const std::lock_guard lock(mutex_);
  status_ = ePB_ERR_STOPPED;
  changed_.notify_all();
}
