// A run loop on a thread of its own, for callbacks.
#pragma once

#include <condition_variable>
#include <functional>
#include <future>
#include <mutex>

#include "Dev/Foun/loop_thread.h"
#include "tests/support/patience.h"

class Loop {
 public:
  explicit Loop(const mac::CFRunLoopSourceRef& source = nullptr) {
    mac::CFRunLoopAddSource(Ref(), source);
  }
  const mac::CFRunLoopRef& Ref() const { return thread_.loop(); }

  // For callbacks: what they note, and for the test: until it holds. False: it doesn't.
  void Note(const std::function<void()>& note) {
    std::lock_guard lock(mutex_);
    note();
    changed_.notify_all();
  }
  bool Until(const std::function<bool()>& holds) {
    std::unique_lock lock(mutex_);
    return changed_.wait_for(lock, kPatience, holds);
  }

  // Runs on the loop, after all work that it has been handed so far.
  void Run(std::function<void()> work) {
    mac::CFRunLoopSourceRef source = mac::CFRunLoopSourceCreate();
    mac::CFRunLoopAddSource(Ref(), source);
    std::promise<void> done;
    mac::CFRunLoopSourcePerform(source, [&] {
      work();
      done.set_value();
    });
    done.get_future().wait();
    mac::CFRunLoopSourceInvalidate(source);
  }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  LoopThread thread_;  // ends before what its callbacks use
};
