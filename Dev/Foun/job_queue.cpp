#include "Dev/Foun/job_queue.h"

#include "Dev/Foun/boundary.h"

void JobQueue::Start(std::function<void()> job) {
  std::lock_guard lock(mutex_);
  if (closed_) return;
  waiting_.push_back(std::move(job));
  if (running_) return;
  if (thread_.joinable()) thread_.join();  // it has nothing left to do
  try {
    thread_ = std::thread(&JobQueue::Run, this);
    running_ = true;
  } catch (...) {
    waiting_.clear();
    throw;
  }
}

void JobQueue::Run() {
  for (;;) {
    std::function<void()> job;
    {
      std::lock_guard lock(mutex_);
      running_ = !waiting_.empty();
      if (!running_) return;
      job = std::move(waiting_.front());
      waiting_.pop_front();
    }
    AtBoundary(module_, __func__, job);
  }
}

void JobQueue::End() {
  std::thread running;
  {
    std::lock_guard lock(mutex_);
    waiting_.clear();
    running.swap(thread_);
  }
  if (running.joinable()) running.join();
}

void JobQueue::Refuse() {
  std::lock_guard lock(mutex_);
  closed_ = true;
  waiting_.clear();
}

void JobQueue::Close() {
  Refuse();
  End();
}

void JobQueues::Start(const std::string& queue, std::function<void()> job) {
  std::lock_guard lock(mutex_);
  if (!closed_) queues_.try_emplace(queue, module_).first->second.Start(std::move(job));
}

void JobQueues::Close() {
  {
    std::lock_guard lock(mutex_);
    closed_ = true;  // nobody changes the list any more
  }
  for (auto& queue : queues_) queue.second.Refuse();
  for (auto& queue : queues_) queue.second.End();
}
