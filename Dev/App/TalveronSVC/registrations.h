// The user interfaces that are registered with the service, each by the name of its message port.
//
// An interface is there as long as its port. A watchdog looks once a second, and takes back the
// registration and the subscriptions of one that has left. Names and subscriptions change together;
// nothing is called, sent or joined under their lock. Any thread may call.

#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <thread>
#include <vector>

class F2PMsgCallbackList;

class Registrations {
 public:
  // Runs when an interface has left. `isLast`: no other one is registered, and what the interfaces
  // had started is to stop; not so when the same program is back, with a page that it has loaded
  // anew. It may run on any thread, and must not call back here.
  using Left = std::function<void(const std::string& name, bool isLast)>;
  Registrations(F2PMsgCallbackList& subscriptions, Left left);
  ~Registrations();  // as End

  // False when the name belongs to an interface that is there. One that has left makes room.
  // Which process is behind a port is known for "TalUI" and "TalCLI-1"; for other names it is
  // `processId`.
  bool Register(const std::string& name, unsigned long processId);
  // False when there is no such name. Whoever it was is watched all the same, until he leaves.
  bool Unregister(const std::string& name);

  // The features to which nobody has subscribed before; none at all when there is no such name.
  std::optional<std::vector<std::string>> Subscribe(const std::string& name,
                                                    const std::vector<std::string>& features);

  std::set<std::string> Names() const;

  // Waits until all registered interfaces have left. False: `limit` has passed.
  bool AwaitAllLeft(std::chrono::milliseconds limit);
  // Ends the watchdog. Nobody can register afterwards.
  void End();

 private:
  struct Interface;
  using InterfacePtr = std::shared_ptr<Interface>;

  InterfacePtr Find(const std::string& name) const;
  bool AnyRegistered() const;
  unsigned long Unwatched(const std::vector<unsigned long>& candidates) const;
  void Watch();
  void Leave(const InterfacePtr& interface, std::unique_lock<std::mutex>& lock,
             bool isBack = false);

  F2PMsgCallbackList& subscriptions_;
  const Left left_;

  mutable std::mutex mutex_;
  std::condition_variable changed_;
  std::list<InterfacePtr> interfaces_;  // also those that have unregistered, until they leave
  int leaving_ = 0;                     // how many run `left_`
  bool ending_ = false;
  std::thread watchdog_;  // from the first registration on
};
