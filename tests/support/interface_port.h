// A user interface as the service sees it: a port that takes what comes.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <string>

#include "Dev/Foun/json.h"
#include "mac/message_port.h"
#include "tests/support/patience.h"
#include "tests/support/run_loop.h"

// Opens a message port under the given name, answers each message with "taken" and queues its text
// for the test. The port's handler pushes at the back under the mutex and signals; Next waits for
// that signal and takes from the front, so texts come out in order of arrival, once each.
class InterfacePort {
 public:
  explicit InterfacePort(const std::string& name)
      : port_(mac::CFMessagePortCreateLocal(name,
                                            [this](int32_t, const std::string& text) {
                                              std::lock_guard lock(mutex_);
                                              heard_.push_back(text);
                                              changed_.notify_all();
                                              return std::optional<std::string>("taken");
                                            })),
        loop_(mac::CFMessagePortCreateRunLoopSource(port_)) {}
  ~InterfacePort() { mac::CFMessagePortInvalidate(port_); }

  // The next text that it hears, and hasn't given yet; "nothing" when none comes.
  std::string Next(std::chrono::milliseconds limit = kPatience) {
    std::unique_lock lock(mutex_);
    if (!changed_.wait_for(lock, limit, [&] { return !heard_.empty(); })) return "nothing";
    std::string text = heard_.front();
    heard_.pop_front();
    return text;
  }
  // A text that doesn't parse, such as the "nothing" that Next gives after kPatience, becomes the
  // JSON string "no JSON".
  Json::Value NextEvent() { return ParseJson(Next()).value_or("no JSON"); }

 private:
  // Members are built in this order, so lock, signal and queue exist before the port whose handler
  // uses them, and outlive `loop_`.
  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<std::string> heard_;
  mac::CFMessagePortRef port_;
  Loop loop_;
};
