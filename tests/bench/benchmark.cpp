// The benchmark of a volume, beside what it can't do without.
#include <chrono>
#include <stdexcept>

#include "Dev/BL/BENCHLOGIC/manager.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/release.h"
#include "bench.h"
#include "mac/control/control.h"
#include "mac/disks.h"
#include "mac/process.h"

namespace bench {
namespace {

constexpr char kVolume[] = "disk3s1";
// The size is 1 GiB, as much as dd writes below in 1024 pieces of 1 MiB. Change both together, or
// the two sides no longer do the same work.
constexpr uint64_t kSize = 1 << 30, kBlock = 131072, kDepth = 8;

template <class Work>
double Seconds(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void MeasureVolume() {
  const BENCHMARK_TEST_PARAM test{1, kSize, kBlock, 1, kDepth};
  BENCHMARK_INPUT input{0, kVolume, "", "", "", 0, test, test, test, test, false};
  // Starts as failed, so a benchmark that never reports counts as one that failed. Each report
  // replaces it, and the last one decides.
  ePB_ERR_STATUS status = ePB_ERR_FAILED;
  {
    const Owned<IPBM> benchmark(CreateNew_PBMgr());
    benchmark->AddDevInfo(input);
    benchmark->SetResultCallBackFunc(
        [&](BENCHMARK_PROGRESS) { status = benchmark->GetErrStatus(); });
    benchmark->StartBenchmark();
  }
  if (status != ePB_ERR_NONE) throw std::runtime_error("the benchmark failed");
}

void Start(const std::string& program, const std::vector<std::string>& arguments) {
  // All commands run in /tmp, which is how dd, fio and rm come to mean the same bench.dat.
  mac::NSTask task;
  task.launchPath = program;
  task.arguments = arguments;
  task.currentDirectoryPath = "/tmp";
  task.captureError = true;
  // The order is needed: the exit status has a meaning only once the program was started and has
  // ended.
  if (!task.launch() || !task.waitUntilExit() || task.terminationStatus() != 0) {
    throw std::runtime_error(program + " failed: " + task.errorOutput());
  }
}

// One written file, then four passes of 5 seconds with the block size and depth of the benchmark,
// so this takes at least 20 seconds.
void DoWithout() {
  Start("/bin/sh", {"-c",
                    "$(command -v -p dd) if=/dev/zero of=bench.dat bs=1M count=1024 "
                    "conv=fdatasync"});
  for (const char* access : {"read", "randread", "write", "randwrite"}) {
    Start("fio", {"--ioengine=posixaio", "--direct=1", std::string("--readwrite=") + access,
                  "--thread", "--bs=" + std::to_string(kBlock), "--runtime=5", "--time_based",
                  "--iodepth=" + std::to_string(kDepth), "--name=bare", "--filename=bench.dat"});
  }
  Start("/bin/sh", {"-c", "rm bench.dat"});
}

double Ratio() {
  // At this speed a pause of 5 seconds on the machine's clock takes 5 milliseconds.
  mac::control::SetClockSpeed(1000);  // without its pauses
  const double bare = Seconds(DoWithout);
  return Seconds(MeasureVolume) / bare;
}

const Figures kBenchmark = {{"volume benchmark, times dd and four fio", Ratio}};

}  // namespace
}  // namespace bench
