/*
 * Runs blocks through a run loop and checks their order, the silence of an invalidated source and
 * the delivery of a signal. Blocks are queued on a source from any thread and run on the thread
 * that is inside CFRunLoopRun, until a stop reaches that loop.
 */
#include "mac/run_loop.h"

#include <gmock/gmock.h>

#include <atomic>
#include <csignal>
#include <thread>

#include "mac/control/control.h"

using namespace std::chrono_literals;

TEST(RunLoop, WorksInOrderAndStopSticks) {
  std::vector<int> order;
  mac::CFRunLoopRef loop = mac::CFRunLoopGetCurrent();
  mac::CFRunLoopStop(loop);
  mac::CFRunLoopRun();  // returns at once and uses the stop up
  auto source = mac::CFRunLoopSourceCreate(), other = mac::CFRunLoopSourceCreate();
  mac::CFRunLoopSourcePerform(source, [&] { order.push_back(1); });
  mac::CFRunLoopAddSource(loop, source);
  mac::CFRunLoopAddSource(loop, other);
  // Order follows the calls, not the sources: 1 and 3 share a source, yet 2 runs between them.
  // Block 1 was even queued before its source had a loop.
  mac::CFRunLoopSourcePerform(other, [&] { order.push_back(2); });
  mac::CFRunLoopSourcePerform(source, [&] { order.push_back(3); });
  std::thread late([&] {
    mac::CFRunLoopSourcePerform(other, [&] {
      order.push_back(4);
      // Stopping from the last block lets the run return only after all four have run.
      mac::CFRunLoopStop(mac::CFRunLoopGetCurrent());
    });
  });
  mac::CFRunLoopRun();
  late.join();
  EXPECT_THAT(order, testing::ElementsAre(1, 2, 3, 4));
}

TEST(RunLoop, InvalidatedSourceIsSilent) {
  mac::control::TestMachine mac;
  auto source = mac::CFRunLoopSourceCreate();
  std::atomic<int> running{0}, finished{0};
  mac::CFRunLoopRef loop;
  std::atomic<bool> ready{false};
  std::thread thread([&] {
    loop = mac::CFRunLoopGetCurrent();
    mac::CFRunLoopAddSource(loop, source);
    // Set after loop is written, so the main thread reads loop only once it is valid.
    ready = true;
    mac::CFRunLoopRun();
  });
  while (!ready) std::this_thread::yield();
  for (int i = 0; i < 100; ++i) {
    mac::CFRunLoopSourcePerform(source, [&] {
      ++running;
      std::this_thread::sleep_for(5ms);
      ++finished;
      throw std::runtime_error("the loop goes on");
    });
  }
  while (running < 2) std::this_thread::yield();
  // Must wait for the block in progress and drop those still queued. If it returned during the
  // second block's sleep, running would be 2 and finished 1.
  mac::CFRunLoopSourceInvalidate(source);
  int finishedThen = finished;
  EXPECT_EQ(running, finishedThen);
  mac::CFRunLoopSourcePerform(source, [&] { ++running; });
  mac::CFRunLoopStop(loop);
  thread.join();
  EXPECT_EQ(running, finishedThen);
}

TEST(RunLoop, SignalRunsAsOrdinaryCode) {
  int calls = 0;
  auto source = mac::SignalSource(SIGUSR1, [&] {
    ++calls;
    mac::CFRunLoopStop(mac::CFRunLoopGetCurrent());
  });
  mac::CFRunLoopAddSource(mac::CFRunLoopGetCurrent(), source);
  // The raising thread is gone before the loop runs, so the handler has to run here, where it can
  // stop this loop.
  std::thread([] { raise(SIGUSR1); }).join();
  mac::CFRunLoopRun();
  EXPECT_EQ(calls, 1);
  mac::CFRunLoopSourceInvalidate(source);
  // With the source invalidated, the signal has its default effect again and kills the child.
  EXPECT_EXIT(raise(SIGUSR1), testing::KilledBySignal(SIGUSR1), "");
}
