// A run loop on a thread of its own, for callbacks that must not wait for what others do.

#pragma once

#include <future>
#include <thread>
#include <utility>

#include "mac/run_loop.h"

class LoopThread {
 public:
  LoopThread() {
    std::promise<mac::CFRunLoopRef> started;
    std::future<mac::CFRunLoopRef> loop = started.get_future();
    thread_ = std::thread([started = std::move(started)]() mutable {
      started.set_value(mac::CFRunLoopGetCurrent());
      mac::CFRunLoopRun();
    });
    loop_ = loop.get();
  }
  // Waits for the callback that runs.
  ~LoopThread() {
    mac::CFRunLoopStop(loop_);
    thread_.join();
  }
  LoopThread(const LoopThread&) = delete;
  LoopThread& operator=(const LoopThread&) = delete;

  const mac::CFRunLoopRef& loop() const { return loop_; }

 private:
  std::thread thread_;
  mac::CFRunLoopRef loop_;
};
