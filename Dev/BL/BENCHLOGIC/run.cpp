// A run from its first step to its final results.

#include <algorithm>

#include "Dev/BL/BENCHLOGIC/benchmark_manager.h"
#include "mac/clock.h"

using In = BENCHMARK_INPUT;
using Out = BENCHMARK_PROGRESS;

// The run takes the rows from top to bottom. The member pointers name the settings in the input
// and the figure in the record that belong to a row, so that one function can measure any of them.
const std::vector<PerfBenchManager::Test> PerfBenchManager::kTests = {
    {kSeqRead, {"--readwrite=read", "--readonly"}, &In::seqRead, &Out::seqRead, true},
    {kRandRead, {"--readwrite=randread", "--readonly"}, &In::randRead, &Out::randRead, false},
    {kSeqWrite, {"--readwrite=write"}, &In::seqWrite, &Out::seqWrite, true},
    {kRandWrite, {"--readwrite=randwrite"}, &In::randWrite, &Out::randWrite, false},
};

// Two boundaries, one after the other: what goes wrong in the tests becomes a status, and _Finish
// still runs to clean up. The record lives out here, so figures measured before a failure or a
// stop still reach the last onResult_.
void PerfBenchManager::StartBenchmarkWorker() {
  BENCHMARK_PROGRESS record;
  const ePB_ERR_STATUS status =
      AtBoundary(kModule, __func__, ePB_ERR_FAILED, [&] { return _RunTests(record); });
  AtBoundary(kModule, __func__, [&] { _Finish(record, status); });
}

ePB_ERR_STATUS PerfBenchManager::_RunTests(BENCHMARK_PROGRESS& record) {
  _TimerStart();
  _CalculateExpectedTimeAndUpdateProgress();
  if (const ePB_ERR_STATUS status = _PrepareSandbox()) {
    TP_LOG(kModule, Failure, L"Failed to prepare the sandbox");
    return status;
  }
  _CalculateExpectedTimeAndUpdateProgress();
  for (const Test& test : kTests) {
    // Only the first test starts without a pause. It is known by its address, so the loop must go
    // through kTests by reference; a copy would never match.
    ePB_ERR_STATUS status = &test == &kTests.front() ? ePB_ERR_NONE : _SleepInterTest();
    if (status == ePB_ERR_NONE) status = _MeasurePerformance(record, test);
    if (status != ePB_ERR_NONE) return status;
  }
  return ePB_ERR_NONE;
}

// The best of several runs, without the first: a drive may have to wake up.
ePB_ERR_STATUS PerfBenchManager::_MeasurePerformance(BENCHMARK_PROGRESS& record, const Test& test) {
  uint32_t best = 0;
  // The count set for sequential reading holds for every test.
  const uint64_t runs = input_.seqRead.runCount;
  for (uint64_t run = 0; run < runs; ++run) {
    if (_IsStopped()) return ePB_ERR_STOPPED;
    uint32_t value = 0;
    const eOutcome outcome = _ExecAndWait(test, value);
    _CalculateExpectedTimeAndUpdateProgress();
    if (outcome == kStopped) return ePB_ERR_STOPPED;
    if (outcome != kMeasured) {
      TP_LOG(kModule, Failure, L"Failed to measure performance type: " << test.type);
      return ePB_ERR_FAILED;
    }
    // Of three runs with 900, 1200 and 1100, the first is dropped and 1200 stays. A single run has
    // to count, or the result would be 0.
    if (run > 0 || runs == 1) best = std::max(best, value);
  }
  record.*test.result = best;
  {
    // Check and change happen under one lock, so a stop that takes this mutex can't fall between
    // them.
    const std::lock_guard lock(mutex_);
    if (_IsStopped()) return ePB_ERR_NONE;  // the final results have these figures, too
    status_ = ePB_ERR_TEST_DONE;
  }
  // The mutex is free again here, so a callback that takes it doesn't block itself. The id marks
  // this thread for as long as the callback runs.
  telling_ = std::this_thread::get_id();
  Tell(onResult_, record);
  telling_ = std::thread::id();
  return ePB_ERR_NONE;
}

ePB_ERR_STATUS PerfBenchManager::_SleepInterTest() {
  {
    std::unique_lock lock(mutex_);
    // True as soon as the run is stopped, false when the whole 6250 ms have passed.
    if (mac::WaitFor(changed_, lock, std::chrono::milliseconds(6250),
                     [this] { return _IsStopped(); })) {
      return ePB_ERR_STOPPED;
    }
  }
  _CalculateExpectedTimeAndUpdateProgress();
  return ePB_ERR_NONE;
}

// The last onResult_ comes after the cleaning up, when the status is final. No time left and 100
// percent are told only after a success; a stopped or failed run stays at its last progress.
void PerfBenchManager::_Finish(const BENCHMARK_PROGRESS& record, ePB_ERR_STATUS status) {
  _TimerStop();
  status_ = status;
  _DeleteSandbox();
  if (status == ePB_ERR_NONE) {
    Tell(onTime_, int64_t{0});
    Tell(onProgress_, uint8_t{100});
  }
  _ClearSHM();
  Tell(onResult_, record);
}
