// Many threads send, load, unload, scan and change the storage layer at once.

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "tests/support/feature_modules.h"

namespace {

// A second, or as long as STRESS_SECONDS says.
std::chrono::seconds Duration() {
  const char* seconds = std::getenv("STRESS_SECONDS");
  return std::chrono::seconds(seconds ? std::atoi(seconds) : 1);
}

// Set in the threads that call the modules, so that the receiver can tell when a message is
// delivered on one of them, which counts as a fault.
thread_local bool isCaller = false;

class Stress : public Modules {
 protected:
  Stress() : Modules({"sata", "usb-nvme"}) { StartDesktopApplication(); }

  // Starts count threads that repeat work until over is set. The argument is the thread's number,
  // not that of the round, and each thread has its own copy of work.
  void Run(int count, std::function<void(int)> work) {
    for (int i = 0; i < count; ++i) {
      threads.emplace_back([this, work, i] {
        isCaller = true;
        while (!over) work(i);
      });
    }
  }

  std::atomic<bool> over = false;
  std::vector<std::thread> threads;
};

TEST_F(Stress, OrderIsKeptAndNothingIsLost) {
  constexpr int kSenders = 10, kSteady = 2, kPlugIns = 4;  // the last two come and go
  const std::string names[kPlugIns] = {"steady0", "steady1", "passing0", "passing1"};

  // Of each sender's numbers to each plug-in: the last one that it took, and how many.
  struct Row {
    // sent belongs to the sender's thread and is read by others only after the join. last and
    // taken change under the mutex.
    int sent = 0, last = 0, taken = 0;
  };
  Row rows[kPlugIns][kSenders];
  std::atomic<int> faults = 0;
  modules->SetMessageReceiver([&](const char* id, const char* text, bool) {
    int sender = 0, number = 0;
    std::sscanf(text, "%d %d", &sender, &number);
    const size_t plugIn = std::find(names, names + kPlugIns, id) - names;
    const std::lock_guard lock(mutex);
    Row& row = rows[plugIn][sender];
    // Numbers must rise, so a repeated or overtaken message counts as a fault. Lost ones show in
    // the totals at the end.
    if (isCaller || number <= row.last) ++faults;
    row.last = number;
    ++row.taken;
    arrived.notify_all();
  });
  ASSERT_EQ(Load(100, names[0]), 1);
  ASSERT_EQ(Load(101, names[1]), 1);
  modules->LoadZOR();

  std::atomic<int> scans = 0, loads = 0;
  Run(kSenders, [&](int sender) {
    for (int plugIn = 0; plugIn < kPlugIns; ++plugIn) {
      Row& row = rows[plugIn][sender];
      const std::string text = std::to_string(sender) + " " + std::to_string(row.sent + 1);
      // A refused message uses up no number: if 7 is refused, the next try is 7 again.
      if (modules->SendP2FMessage(names[plugIn].c_str(), text.c_str()) == 1) ++row.sent;
    }
    std::this_thread::sleep_for(std::chrono::microseconds(200));
  });
  // Two threads compete for each of the passing plug-ins: 0 and 2 load module 102, 1 and 3 load
  // 103.
  Run(4, [&](int i) { loads += Load(102 + i % 2, names[kSteady + i % 2]) == 1; });
  // Must report 1 even if another thread has just unloaded the same module.
  Run(4, [&](int i) { EXPECT_EQ(modules->UnloadModule(102 + i % 2), 1); });
  Run(1, [&](int) {
    modules->ScanDevices(false);
    ++scans;
  });
  Run(1, [&](int) {
    modules->UnloadZOR();
    EXPECT_EQ(modules->RefreshZOR(), 1);
  });

  std::this_thread::sleep_for(Duration());
  over = true;
  for (std::thread& thread : threads) thread.join();
  // The passing plug-ins may be unloaded when the threads stop. They are loaded once more to take
  // what was accepted for them.
  for (int i = 0; i < 2; ++i) Load(102 + i, names[kSteady + i]);
  EXPECT_TRUE(Await([&] {
    for (const auto& plugIn : rows) {
      for (const Row& row : plugIn) {
        if (row.taken != row.sent) return false;
      }
    }
    return true;
  }));
  EXPECT_EQ(faults, 0);
  EXPECT_GT(scans, 0);
  EXPECT_GT(loads, 2);
}

}  // namespace
