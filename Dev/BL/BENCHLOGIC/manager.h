// The benchmark: how fast a mounted volume reads and writes.
//
//   Owned<IPBM> benchmark(CreateNew_PBMgr());
//   benchmark->Init();
//   benchmark->AddDevInfo(input);
//   benchmark->SetResultCallBackFunc([&](BENCHMARK_PROGRESS results) { ... });
//   benchmark->StartBenchmark();
//
// `Init` begins each run: it waits for the run before, and forgets a stop. While a run goes on,
// only `StopBenchmark` and `GetErrStatus` may be called, by any thread.
//
// The callbacks come on two threads of the run, those for progress perhaps on both at once. The
// last one is that with the final results; in it the next run may be started, but not `Release`
// called.

#pragma once

#include <cstdint>
#include <functional>
#include <string>

struct BENCHMARK_TEST_PARAM {
  uint64_t runCount;  // that of `seqRead` holds for all tests; the first of several doesn't count
  uint64_t fileSize;  // that of `seqWrite` holds for all tests, in whole MiB
  uint64_t blockSize;
  uint64_t numJobs;
  uint64_t ioDepth;
};

// What is called `unused` goes with the record and isn't read.
struct BENCHMARK_INPUT {
  uint64_t unused1;
  std::string bsdName;  // of the mounted volume: "disk4s2"
  std::string unused3, unused4, unused5;
  uint64_t unused6;
  BENCHMARK_TEST_PARAM seqWrite, seqRead, randWrite, randRead;
  bool unused11;
};

// -1 stands for a test that hasn't ended.
struct BENCHMARK_PROGRESS {
  uint32_t unused = 0;
  double seqRead = -1, seqWrite = -1;    // MiB a second
  double randRead = -1, randWrite = -1;  // operations a second
};

enum ePB_ERR_STATUS : int32_t {
  ePB_ERR_NONE = 0,  // also the final status of a whole run
  ePB_ERR_FAILED = 1,
  ePB_ERR_NO_SPACE = 2,
  ePB_ERR_STOPPED = 3,
  ePB_ERR_TEST_DONE = 8,  // the run goes on
};

class IPBM {
 public:
  virtual ~IPBM() = default;
  virtual void Init() = 0;
  // Waits for the end of a run: stop it first.
  virtual void Release() = 0;
  virtual void AddDevInfo(BENCHMARK_INPUT& input) = 0;
  virtual void StartBenchmark() = 0;          // returns at once
  virtual void StopBenchmark(bool stop) = 0;  // the run ends within a second; false: nothing
  virtual ePB_ERR_STATUS GetErrStatus() = 0;

  // From 0 to 100, which only a whole run reaches.
  virtual void SetProgressCallBackFunc(std::function<void(uint8_t percent)> callback) = 0;
  // After each test, with `ePB_ERR_TEST_DONE`, and at the end, with the final status.
  virtual void SetResultCallBackFunc(std::function<void(BENCHMARK_PROGRESS)> callback) = 0;
  virtual void SetTimeCallBackFunc(std::function<void(int64_t secondsLeft)> callback) = 0;
};

// The export of the library. Null when there is no memory left.
extern "C" IPBM* CreateNew_PBMgr();
using CreateBenchmarkFunction = IPBM* (*)();
