// Threads that share one queue of tasks. Each operation that searches or copies makes its own.

#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

class ThreadPool {
 public:
  // One for each processor, unless `count` says otherwise.
  explicit ThreadPool(size_t count = std::thread::hardware_concurrency());
  ~ThreadPool();  // carries out what is queued
  ThreadPool(const ThreadPool&) = delete;
  ThreadPool& operator=(const ThreadPool&) = delete;

  // A task may queue others. What it throws is logged, and costs that task alone: a failure.
  void Enqueue(std::function<void()> task);
  // The same, before all that wait.
  void EnqueueNext(std::function<void()> task);

  // Returns when no task works or waits. For the owner alone, never for a task.
  void WaitUntilIdle();

  size_t failures() const { return failures_; }

 private:
  void Work();

  std::mutex mutex_;
  std::condition_variable taskAvailable_, idle_;
  std::deque<std::function<void()>> tasks_;
  size_t active_ = 0;  // a task counts until it has ended, and so has queued its own
  bool stopping_ = false;
  std::atomic<size_t> failures_{0};
  std::vector<std::thread> workers_;
};
