// Reminders that go out half an hour after they were asked for, one for each drive at most.
//
// Each waits on a thread of its own. Whoever ends a reminder takes it out under the lock, and waits
// for its thread without one. A reminder may end itself: then nobody waits, and its thread is
// joined by whoever comes next. Any thread may call.

#pragma once

#include <condition_variable>
#include <functional>
#include <list>
#include <mutex>
#include <string>

class ReminderTimers {
 public:
  // Sends a reminder to the port `target`. False: not now, ask again in a second.
  using Send = std::function<bool(const std::string& serialNumber, const std::string& target)>;

  explicit ReminderTimers(Send send);
  ~ReminderTimers();  // as End

  // The drive's earlier reminder, if there is one, has ended when this returns.
  void Start(const std::string& serialNumber, const std::string& target);
  void Cancel(const std::string& serialNumber);
  bool IsRunning(const std::string& serialNumber) const;
  // Ends all. None can be started afterwards.
  void End();

 private:
  struct Reminder;

  void Follow(Reminder& reminder);
  void SendWhenDue(const Reminder& reminder);
  std::list<Reminder> TakeOut(const std::string* serialNumber);
  static void Join(std::list<Reminder>& ended);

  const Send send_;

  mutable std::mutex mutex_;
  std::condition_variable changed_;
  std::list<Reminder> reminders_;
  bool ending_ = false;
};
