#include "Dev/Pres/UIMGR/update_queue.h"

void UpdateQueue::Start(std::function<void()> update) {
  std::lock_guard lock(mutex_);
  waiting_.push_back(std::move(update));
  if (running_) return;
  if (updateThread_.joinable()) updateThread_.join();  // it has nothing left to do
  try {
    updateThread_ = std::thread(&UpdateQueue::Run, this);
    running_ = true;
  } catch (...) {
    waiting_.clear();
    throw;
  }
}

void UpdateQueue::Run() {
  for (;;) {
    std::function<void()> update;
    {
      std::lock_guard lock(mutex_);
      running_ = !waiting_.empty();
      if (!running_) return;
      update = std::move(waiting_.front());
      waiting_.pop_front();
    }
    std::lock_guard gate(gate_);
    update();
  }
}

void UpdateQueue::End() {
  std::thread running;
  {
    std::lock_guard lock(mutex_);
    waiting_.clear();
    running.swap(updateThread_);
  }
  if (running.joinable()) running.join();
}
