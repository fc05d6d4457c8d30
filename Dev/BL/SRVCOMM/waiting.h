// How long something may still wait: until a moment of the host's own clock, or until a flag is
// set.

#pragma once

#include <atomic>
#include <chrono>

class Waiting {
 public:
  using Milliseconds = std::chrono::milliseconds;

  explicit Waiting(Milliseconds limit, const std::atomic<bool>* stop = nullptr)
      : end_(Clock::now() + limit), stop_(stop) {}

  // The same, but for no longer than this from now on.
  Waiting AtMost(Milliseconds limit) const {
    Waiting shorter(limit, stop_);
    if (end_ < shorter.end_) shorter.end_ = end_;
    return shorter;
  }

  // 0: it is over.
  Milliseconds Left() const {
    if (stop_ != nullptr && *stop_) return Milliseconds(0);
    const auto left = std::chrono::ceil<Milliseconds>(end_ - Clock::now());
    return left.count() > 0 ? left : Milliseconds(0);
  }

  const std::atomic<bool>* stop() const { return stop_; }

 private:
  using Clock = std::chrono::steady_clock;
  Clock::time_point end_;
  const std::atomic<bool>* stop_;
};
