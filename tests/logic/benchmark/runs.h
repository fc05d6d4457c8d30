// Runs of the benchmark on the volume "Store" of a Mac of the test's own, with a clock so fast that
// the pauses vanish.
#pragma once

#include <gmock/gmock.h>

#include <chrono>
#include <condition_variable>
#include <fstream>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Dev/BL/BENCHLOGIC/manager.h"
#include "Dev/Foun/release.h"
#include "tests/support/installed_product.h"
#include "tests/support/machine.h"
#include "tests/support/patience.h"
#include "tests/support/programs.h"

namespace fs = ghc::filesystem;
using std::chrono::steady_clock;

inline constexpr char kVolume[] = "disk2s1";

// What a client hears of its runs.
class BenchmarkRun {
 public:
  // The callbacks hold on to `this` and may come from another thread, so what they record is
  // changed under the lock.
  BenchmarkRun() {
    benchmark->SetProgressCallBackFunc([this](uint8_t percent) {
      Change([&] { percents.push_back(percent); });
      if (onProgress) onProgress(percent);
    });
    benchmark->SetTimeCallBackFunc(
        [this](int64_t left) { Change([&] { seconds.push_back(left); }); });
    benchmark->SetResultCallBackFunc([this](BENCHMARK_PROGRESS record) {
      // Read before onResult is called, since that may stop this run or start the next one and so
      // change the status.
      const ePB_ERR_STATUS status = benchmark->GetErrStatus();
      // Called without the lock, and before the status is recorded, so End doesn't return while it
      // is still at work on the final result.
      if (onResult) onResult(status);
      Change([&] {
        last = record;
        statuses.push_back(status);
      });
    });
  }

  // The size is turned into bytes, so 2 becomes 2097152. The 1 and the 4 reach fio as --numjobs=1
  // and --iodepth=4, and all four tests get the same parameters.
  void Start(uint64_t megabytes = 1, uint64_t runCount = 1) {
    const BENCHMARK_TEST_PARAM test{runCount, megabytes << 20, 65536, 1, 4};
    BENCHMARK_INPUT input{0, kVolume, "", "", "", 0, test, test, test, test, false};
    benchmark->Init();
    benchmark->AddDevInfo(input);
    benchmark->StartBenchmark();
  }

  // The final status.
  ePB_ERR_STATUS End() {
    // Results of single tests are passed over. `statuses` is never cleared, so after a second
    // Start on the same object this may return the first run's status at once.
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return !statuses.empty() && statuses.back() != ePB_ERR_TEST_DONE; });
    return statuses.back();
  }

  // Takes no lock, so call it when the run is over. A test without a figure has -1.
  std::vector<double> Values() const {
    return {last.seqRead, last.randRead, last.seqWrite, last.randWrite};  // as they are measured
  }

  std::function<void(uint8_t)> onProgress;
  std::function<void(ePB_ERR_STATUS)> onResult;
  std::vector<int> percents;
  std::vector<int64_t> seconds;
  std::vector<ePB_ERR_STATUS> statuses;
  BENCHMARK_PROGRESS last;

 private:
  template <class Set>
  void Change(Set set) {
    const std::lock_guard lock(mutex_);
    set();
    changed_.notify_all();
  }
  std::mutex mutex_;
  std::condition_variable changed_;

 public:
  // Declared last, it is destroyed first, while the mutex and the lists that its callbacks use
  // still exist.
  const Owned<IPBM> benchmark{CreateNew_PBMgr()};  // ends first
};

class Benchmark : public testing::Test {
 protected:
  Benchmark() : machine_({"sata"}), product_({}) {
    control::SetClockSpeed(1000);
    // Hands all arguments to the real fio; a test puts its own script there when it needs other
    // behaviour.
    Fio("exec /usr/bin/fio \"$@\"");
  }

  // A script in the place of the program.
  void Fio(const std::string& script) const {
    const fs::path program = product_.libraries / "fio";
    std::ofstream(program) << "#!/bin/sh\n" << script << "\n";
    fs::permissions(program, fs::perms::owner_all);
  }

  // Asked anew each time, as the place changes when a volume is renamed. Empty if there is no such
  // disk.
  static fs::path MountPoint(const std::string& volume = kVolume) {
    for (const mac::Value& disk : Macctl("show disks").items()) {
      if (disk["name"].asString() == volume) return disk["mount"].asString();
    }
    return {};
  }

  // All files of a volume, with their content.
  static std::map<std::string, std::string> FilesOf(const fs::path& volume) {
    std::map<std::string, std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(volume)) {
      std::ostringstream content;
      // Folders are listed with empty content, so a comparison also notices one that was added or
      // removed.
      if (entry.is_regular_file()) content << std::ifstream(entry.path()).rdbuf();
      files[entry.path()] = content.str();
    }
    return files;
  }

  // Counts folders and links as well as files, at any depth, but doesn't go into linked folders.
  static long CountFiles(const fs::path& volume) {
    return std::distance(fs::recursive_directory_iterator(volume), {});
  }

  ServiceOn machine_;
  InstalledProduct product_;
};
