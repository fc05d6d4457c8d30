// The user interfaces that are registered with the service, each by the name of its message port.
//
// Every registration has a watchdog of its own. When the interface's process ends, the watchdog
// takes back this one registration and its subscriptions. Names and subscriptions change together;
// nothing is called, sent or joined under their lock. Any thread may call.

#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <list>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

class F2PMsgCallbackList;
class ICPLManager;

class Registrations {
 public:
  // Runs when the process of an interface has ended. `isLast`: no other one is registered, and what
  // the interfaces had started is to stop. It may run on any thread, and must not call back here.
  using Left = std::function<void(const std::string& name, bool isLast)>;
  Registrations(F2PMsgCallbackList& subscriptions, Left left);
  ~Registrations();  // as End

  // With the platform layer a watchdog sleeps until its process ends; without it, it looks once a
  // second. Call End before the layer is released.
  void SetPlatform(const ICPLManager* platform);

  // False when the name belongs to an interface that runs. One whose process has gone makes room.
  // Which process to watch is known for "TalUI" and "TalCLI-1"; for other names it is `processId`.
  bool Register(const std::string& name, unsigned long processId);
  // False when there is no such name. The process is watched until it ends all the same.
  bool Unregister(const std::string& name);

  // The features to which nobody has subscribed before; none at all when there is no such name.
  std::optional<std::vector<std::string>> Subscribe(const std::string& name,
                                                    const std::vector<std::string>& features);

  std::set<std::string> Names() const;

  // Waits until no registered interface runs any more. False: `limit` has passed.
  bool AwaitAllLeft(std::chrono::milliseconds limit);
  // Ends all watchdogs. Nobody can register afterwards.
  void End();

 private:
  struct Watchdog;

  Watchdog* Find(const std::string& name);
  bool AnyRegistered() const;
  unsigned long Unwatched(const std::vector<unsigned long>& candidates) const;
  void Follow(Watchdog& watchdog);
  bool AwaitEnd(Watchdog& watchdog);
  bool FollowNext(Watchdog& watchdog, const std::vector<unsigned long>& candidates);
  void Leave(Watchdog& watchdog, std::unique_lock<std::mutex>& lock);
  void JoinEnded();

  F2PMsgCallbackList& subscriptions_;
  const Left left_;

  mutable std::mutex mutex_;
  std::condition_variable changed_;
  const ICPLManager* platform_ = nullptr;
  std::list<Watchdog> watchdogs_;
  int leaving_ = 0;  // how many run `left_`
  bool ending_ = false;
};
