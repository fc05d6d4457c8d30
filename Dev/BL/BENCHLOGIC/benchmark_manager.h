// The one benchmark manager. A run has two threads: the worker, which does everything in its order,
// and a timer, which tells how far it is and ends the measuring program when the run is stopped.

#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <list>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "Dev/BL/BENCHLOGIC/manager.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/descriptor.h"
#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/folder.h"
#include "mac/process.h"

inline constexpr wchar_t kModule[] = L"BENCHLOGIC";

class PerfBenchManager : public IPBM {
 public:
  void Init() override;
  void Release() override;
  void AddDevInfo(BENCHMARK_INPUT& input) override { input_ = input; }
  void StartBenchmark() override;
  void StopBenchmark(bool stop) override;
  ePB_ERR_STATUS GetErrStatus() override;
  void SetProgressCallBackFunc(std::function<void(uint8_t)> callback) override {
    onProgress_ = std::move(callback);
  }
  void SetResultCallBackFunc(std::function<void(BENCHMARK_PROGRESS)> callback) override {
    onResult_ = std::move(callback);
  }
  void SetTimeCallBackFunc(std::function<void(int64_t)> callback) override {
    onTime_ = std::move(callback);
  }

 private:
  enum eBMType { kSeqRead = 1, kSeqWrite = 2, kRandRead = 3, kRandWrite = 4 };

  // What is measured, and how.
  struct Test {
    eBMType type;
    std::vector<std::string> access;  // fio's words for it
    BENCHMARK_TEST_PARAM BENCHMARK_INPUT::*parameters;
    double BENCHMARK_PROGRESS::*result;
    bool inMebibytes;  // else in operations
  };
  static const std::vector<Test> kTests;  // in the order in which they run

  // What one run of fio came to.
  enum eOutcome { kMeasured = 100, kNoProgram = 200, kFailed = 202, kStopped = 300 };

  void AwaitWorkers();

  // The run (run.cpp). A status other than `ePB_ERR_NONE` ends it.
  void StartBenchmarkWorker();
  ePB_ERR_STATUS _RunTests(BENCHMARK_PROGRESS& record);
  ePB_ERR_STATUS _MeasurePerformance(BENCHMARK_PROGRESS& record, const Test& test);
  ePB_ERR_STATUS _SleepInterTest();
  void _Finish(const BENCHMARK_PROGRESS& record, ePB_ERR_STATUS status);
  bool _IsStopped() const { return status_ == ePB_ERR_STOPPED; }

  // How far it is (progress.cpp).
  void _TimerStart();
  void _TimerStop();
  void _UpdateThreadForRemainedTimeAndProgress();
  void _CalculateExpectedTimeAndUpdateProgress();
  double _Percent(double steps) const;
  int64_t _SecondsLeft(double percent) const;

  // The folder on the volume in which all is measured (sandbox.cpp).
  ePB_ERR_STATUS _PrepareSandbox();
  ePB_ERR_STATUS _CreateSandbox(const ghc::filesystem::path& mountPoint);
  ePB_ERR_STATUS _FillTestFile() const;
  bool _IsSandboxThere() const;
  void _DeleteSandbox();

  // One run of fio (fio.cpp), and what it may leave in memory (shared_memory.cpp).
  eOutcome _ExecAndWait(const Test& test, uint32_t& value);
  eOutcome _ExecuteDiskUtility(const std::string& program,
                               const std::vector<std::string>& arguments, int32_t& rate);
  bool _GetResult(int32_t& rate) const;
  void _TerminateProcessTree();
  void _ClearSHM();

  // In place of a callback that isn't set, or throws, nothing happens.
  template <class Argument>
  static void Tell(const std::function<void(Argument)>& callback, Argument argument) {
    // A copy: the callback with the final results may set others for the next run.
    if (const auto call = callback) AtBoundary(kModule, __func__, [&] { call(argument); });
  }

  BENCHMARK_INPUT input_{};
  std::function<void(uint8_t)> onProgress_;
  std::function<void(BENCHMARK_PROGRESS)> onResult_;
  std::function<void(int64_t)> onTime_;

  std::atomic<ePB_ERR_STATUS> status_{ePB_ERR_NONE};
  // The worker while it tells the figures of a test. They must not pass for the final ones when the
  // run is stopped meanwhile.
  std::atomic<std::thread::id> telling_{};

  std::mutex mutex_;                 // guards what follows, up to the next group
  std::condition_variable changed_;  // a stop, or the timer's end
  bool timerRuns_ = false;
  int steps_ = 0;
  double percent_ = 0;
  std::optional<mac::NSTask> fio_;  // while it runs
  std::list<std::thread> workers_;  // of all runs that nobody has waited for

  // The worker's own.
  std::thread timer_;
  std::chrono::microseconds start_{};
  ghc::filesystem::path folder_;
  std::optional<Folder> sandbox_;  // the same one, while it is used
  Descriptor testFile_, resultFile_;
  std::set<pid_t> fioProcesses_;  // whose shared memory hasn't been looked for
};
