// How long a test waits for what has to come: only a standstill takes longer, however busy the
// machine is. How quick something is, `tests/bench` measures.

#pragma once

#include <chrono>
#include <thread>

inline constexpr std::chrono::minutes kPatience{2};

// Looks again and again. False: it hasn't come.
template <class Holds>
bool Await(Holds holds) {
  const auto end = std::chrono::steady_clock::now() + kPatience;
  while (!holds()) {
    if (std::chrono::steady_clock::now() > end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return true;
}
