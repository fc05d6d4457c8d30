// The one road from the service to its user interfaces. Whoever queues a message never waits for
// it. Each receiver gets its messages in the order in which they were queued, and none waits for
// another one: a program that hangs holds up its own.

#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "Dev/App/TalveronSVC/port_queue.h"

struct UIRespData {
  std::string target;   // a port, or "ALL" for those of all user interfaces that are registered now
  std::string message;  // UTF-8 JSON
  bool retry = false;   // up to four attempts at a port that is silent; not for "ALL"
};

class ReplyQueue {
 public:
  // `registered` gives the ports of the registered user interfaces. It is called without a lock.
  explicit ReplyQueue(std::function<std::set<std::string>()> registered);

  void Start();
  void Push(UIRespData answer);  // any thread, also before the start
  // Returns when the running attempts have ended. What is still queued is not sent.
  void Stop();

 private:
  enum class State { kNotStarted, kRunning, kStopped };
  using Queues = std::map<std::string, std::unique_ptr<PortQueue>>;

  Queues TakeIdle(const std::set<std::string>& registered);
  PortQueue& Of(const std::string& port);

  const std::function<std::set<std::string>()> registered_;

  std::mutex mutex_;
  State state_ = State::kNotStarted;
  Queues ports_;
};
