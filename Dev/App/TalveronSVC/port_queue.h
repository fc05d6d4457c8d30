// What waits for one port, and the thread that sends it there in order.
//
// A message waits as long as somebody is expected to take it: a registered user interface whose
// port is there, or was there two seconds ago. All else is dropped.

#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

class PortQueue {
 public:
  // `isRegistered` tells whether the port is that of a registered user interface. It is called
  // without a lock.
  PortQueue(std::string port, std::function<bool()> isRegistered);
  ~PortQueue();  // stops it, and waits for the running attempt

  // Up to four attempts at a port that is silent when `retry` is set. Events share their text. When
  // more than 16 MiB wait, the oldest go.
  void Push(std::shared_ptr<const std::string> text, bool retry);
  void Start();
  void Stop();  // doesn't wait. What is still queued is not sent
  bool IsIdle();

 private:
  using Pause = std::chrono::milliseconds;
  struct Message {
    std::shared_ptr<const std::string> text;
    unsigned attempts;  // how many it may take if nobody is expected there
    unsigned long number;
  };
  enum class Outcome;

  void ProcessUIResp();
  std::optional<Pause> Attempt(const Message& message, unsigned attempt);
  Outcome Send(const std::string& text);
  bool HasBeenMissing();
  void DropOldest();

  const std::string port_;
  const std::function<bool()> isRegistered_;

  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<Message> waiting_;
  size_t bytes_ = 0;  // in waiting_
  unsigned long pushed_ = 0;
  bool stopping_ = false;
  std::thread thread_;

  // The thread's own: since when the port has been missing, while something waits for it.
  std::optional<std::chrono::microseconds> missing_;
};
