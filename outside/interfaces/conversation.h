// What the command-line client and the service say to each other. Requests go to the service's
// port; answers and events come to the client's own, and are confirmed.

#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <thread>

#include "mac/message_port.h"
#include "mac/property_list.h"

inline constexpr char kClientPort[] = "TalCLI-1";

class Conversation {
 public:
  Conversation();  // throws when another client has the port
  ~Conversation();
  Conversation(const Conversation&) = delete;
  Conversation& operator=(const Conversation&) = delete;

  // Throws when the service doesn't take the request, which gets the client as its sender.
  void Send(mac::Value request);

  using Fits = std::function<bool(const mac::Value& message)>;
  // The text of the first message that fits; those before it are forgotten. Throws when none comes.
  std::string Await(const Fits& fits, std::chrono::milliseconds limit = std::chrono::seconds(30));

 private:
  std::mutex mutex_;
  std::condition_variable arrived_;
  std::deque<std::string> heard_;
  mac::CFMessagePortRef port_;
  mac::CFRunLoopRef loop_;
  std::thread listening_;
};
