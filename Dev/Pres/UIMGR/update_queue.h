// One update at a time, whoever asks for it.

#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <thread>

class UpdateQueue {
 public:
  // `gate` is held while an update runs, and while nobody else may update or scan.
  explicit UpdateQueue(std::mutex& gate) : gate_(gate) {}

  // Returns at once. The update runs on the queue's thread, after those that were asked for before.
  // It throws nothing.
  void Start(std::function<void()> update);

  // Waits for the update that runs. Those that wait behind it are dropped.
  void End();

 private:
  void Run();

  std::mutex& gate_;
  std::mutex mutex_;
  std::deque<std::function<void()>> waiting_;
  bool running_ = false;  // the thread will still look at `waiting_`
  std::thread updateThread_;
};
