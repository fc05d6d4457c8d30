// Jobs that follow each other on one thread, whoever asks for them.

#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <thread>

class JobQueue {
 public:
  // Returns at once. The job runs after those that were asked for before. What it throws is logged.
  void Start(std::function<void()> job);

  // Waits for the job that runs. Those that wait behind it are dropped.
  void End();

 private:
  void Run();

  std::mutex mutex_;
  std::deque<std::function<void()>> waiting_;
  bool running_ = false;  // the thread will still look at `waiting_`
  std::thread thread_;
};
