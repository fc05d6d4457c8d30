// The one road from the service to its user interfaces: answers and events leave in the order in
// which they were queued, and whoever queues one never waits for it.

#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <thread>

struct UIRespData {
  std::string target;   // a port, or "ALL" for those of all registered user interfaces
  std::string message;  // UTF-8 JSON
  bool retry = false;   // up to four attempts at a port that is silent; not for "ALL"
};

// What can't be delivered holds up the others only while somebody is expected to take it: a
// registered user interface whose port is there, or was there two seconds ago. All else is dropped.
class ReplyQueue {
 public:
  // `registered` gives the ports of the registered user interfaces. It is called without a lock.
  explicit ReplyQueue(std::function<std::set<std::string>()> registered);
  ~ReplyQueue();  // as Stop

  void Start();
  void Push(UIRespData answer);  // any thread, also before the start
  // Returns when the running attempt has ended. What is still queued is not sent.
  void Stop();

 private:
  using Pause = std::chrono::milliseconds;
  enum class Outcome;

  void ProcessUIResp();
  std::optional<Pause> Attempt(const UIRespData& answer, unsigned attempt);
  Outcome SendTo(const std::string& port, const std::string& message, bool registered);
  void ForgetOthers(const std::set<std::string>& registered);
  bool HasBeenMissing(const std::string& port);

  const std::function<std::set<std::string>()> registered_;

  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<UIRespData> queue_;
  bool stopping_ = false;
  std::thread thread_;

  // The thread's own: registered ports that are missing, and since when.
  std::map<std::string, std::chrono::microseconds> missing_;
};
