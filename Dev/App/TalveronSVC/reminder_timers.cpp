#include "Dev/App/TalveronSVC/reminder_timers.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "Dev/Foun/boundary.h"
#include "mac/clock.h"

namespace {

constexpr std::chrono::milliseconds kDelay = std::chrono::minutes(30);
constexpr std::chrono::milliseconds kRepeat = std::chrono::seconds(1);

}  // namespace

struct ReminderTimers::Reminder {
  std::string serialNumber, target;
  bool ended = false;  // it has gone out, or isn't to go out any more
  std::thread thread;
};

ReminderTimers::ReminderTimers(Send send) : send_(std::move(send)) {}

ReminderTimers::~ReminderTimers() { End(); }

void ReminderTimers::Start(const std::string& serialNumber, const std::string& target) {
  std::list<Reminder> made, ended;
  Reminder& reminder = made.emplace_back();
  reminder.serialNumber = serialNumber;
  reminder.target = target;
  {
    // The old one leaves and the new one enters together, or two starts could leave two.
    std::lock_guard lock(mutex_);
    if (ending_) return;
    reminder.thread = std::thread([this, &reminder] { Follow(reminder); });
    ended = TakeOut(&serialNumber);
    reminders_.splice(reminders_.end(), made);
  }
  Join(ended);
}

void ReminderTimers::Cancel(const std::string& serialNumber) {
  std::list<Reminder> ended;
  {
    std::lock_guard lock(mutex_);
    ended = TakeOut(&serialNumber);
  }
  Join(ended);
}

bool ReminderTimers::IsRunning(const std::string& serialNumber) const {
  std::lock_guard lock(mutex_);
  return std::any_of(reminders_.begin(), reminders_.end(), [&](const Reminder& reminder) {
    return !reminder.ended && reminder.serialNumber == serialNumber;
  });
}

void ReminderTimers::End() {
  std::list<Reminder> ended;
  {
    std::lock_guard lock(mutex_);
    ending_ = true;
    ended = TakeOut(nullptr);
  }
  Join(ended);
}

// Ends the drive's reminder, or all of them, and takes out what has ended. Only the one on whose
// thread this runs stays.
std::list<ReminderTimers::Reminder> ReminderTimers::TakeOut(const std::string* serialNumber) {
  std::list<Reminder> ended;
  for (auto next = reminders_.begin(); next != reminders_.end();) {
    const auto reminder = next++;
    if (!serialNumber || reminder->serialNumber == *serialNumber) reminder->ended = true;
    if (!reminder->ended || reminder->thread.get_id() == std::this_thread::get_id()) continue;
    ended.splice(ended.end(), reminders_, reminder);
  }
  changed_.notify_all();
  return ended;
}

void ReminderTimers::Join(std::list<Reminder>& ended) {
  for (Reminder& reminder : ended) reminder.thread.join();
}

// The body of a reminder's thread.
void ReminderTimers::Follow(Reminder& reminder) {
  AtBoundary(L"TalSVC", __func__, [&] { SendWhenDue(reminder); });
  std::lock_guard lock(mutex_);
  reminder.ended = true;
}

void ReminderTimers::SendWhenDue(const Reminder& reminder) {
  const auto hasEnded = [&reminder] { return reminder.ended; };
  std::unique_lock lock(mutex_);
  for (auto wait = kDelay; !mac::WaitFor(changed_, lock, wait, hasEnded); wait = kRepeat) {
    lock.unlock();
    if (send_(reminder.serialNumber, reminder.target)) return;
    lock.lock();
  }
}
