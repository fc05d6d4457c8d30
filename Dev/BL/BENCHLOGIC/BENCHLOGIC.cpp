// The export of the library, and how runs are started and stopped.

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

// The final results may be answered with the next run: their thread is then left to the next join.
void PerfBenchManager::AwaitWorkers() {
  std::list<std::thread> others;
  {
    const std::lock_guard lock(mutex_);
    for (auto worker = workers_.begin(); worker != workers_.end();) {
      const auto next = std::next(worker);
      if (worker->get_id() != std::this_thread::get_id())
        others.splice(others.end(), workers_, worker);
      worker = next;
    }
  }
  for (std::thread& worker : others) worker.join();
}

void PerfBenchManager::StartBenchmark() {
  if (!OSAL::SystemUtilsImplMac::SetProcessPriority(0, 0)) {
    TP_LOG(kModule, Failure, L"Failed to Set priority class with error [" << errno << L"]");
  }
  const std::lock_guard lock(mutex_);
  workers_.emplace_back([this] { StartBenchmarkWorker(); });
}

void PerfBenchManager::StopBenchmark(bool stop) {
  if (!stop) return;
  const std::lock_guard lock(mutex_);
  status_ = ePB_ERR_STOPPED;
  changed_.notify_all();
}
