/*
 * Runs queued tasks on a fixed set of threads, in order unless one was put in front. One mutex
 * guards the queue, the count of working tasks and the stop flag. It is released while a task
 * runs, so tasks can queue more.
 */
#include "Dev/App/BR/BACKUPFEAT/Engine/thread_pool.h"

#include <algorithm>
#include <system_error>

#include "Dev/Foun/boundary.h"

ThreadPool::ThreadPool(size_t count) {
  count = std::max<size_t>(count, 1);  // the host may not know how many processors it has
  try {
    while (workers_.size() < count) workers_.emplace_back(&ThreadPool::Work, this);
  } catch (const std::system_error&) {
    if (workers_.empty()) throw;  // nobody would ever do the work
  }
}

ThreadPool::~ThreadPool() {
  {
    std::lock_guard lock(mutex_);
    stopping_ = true;
  }
  taskAvailable_.notify_all();
  for (std::thread& worker : workers_) worker.join();
}

void ThreadPool::Enqueue(std::function<void()> task) {
  {
    std::lock_guard lock(mutex_);
    tasks_.push_back(std::move(task));
  }
  taskAvailable_.notify_one();
}

void ThreadPool::EnqueueNext(std::function<void()> task) {
  {
    std::lock_guard lock(mutex_);
    tasks_.push_front(std::move(task));
  }
  taskAvailable_.notify_one();
}

void ThreadPool::WaitUntilIdle() {
  std::unique_lock lock(mutex_);
  idle_.wait(lock, [&] { return tasks_.empty() && active_ == 0; });
}

void ThreadPool::Work() {
  std::unique_lock lock(mutex_);
  for (;;) {
    taskAvailable_.wait(lock, [&] { return stopping_ || !tasks_.empty(); });
    // Stopping alone doesn't end a thread: it leaves once the queue is empty too, so the joins in
    // the destructor wait for all queued work.
    if (tasks_.empty()) return;
    std::function<void()> task = std::move(tasks_.front());
    tasks_.pop_front();
    // Counted under the lock that took it from the queue, or WaitUntilIdle could see neither a
    // waiting nor a working task.
    ++active_;
    lock.unlock();
    if (!AtBoundary(L"BACKUPFEAT", "operator()", task)) ++failures_;
    task = nullptr;  // what it holds goes without the lock
    lock.lock();
    if (--active_ == 0 && tasks_.empty()) idle_.notify_all();
  }
}
