#include "Dev/App/TalveronSVC/reminder_timers.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "Dev/Foun/boundary.h"
#include "mac/clock.h"

namespace {

constexpr std::chrono::minutes kDelay{30};
constexpr std::chrono::seconds kRepeat{1};

}  // namespace

struct ReminderTimers::Reminder {
  Reminder(const std::string& serialNumber, const std::string& target)
      : serialNumber(serialNumber), target(target) {}

  const std::string serialNumber, target;
  const mac::Deadline due{kDelay};
  bool ended = false;     // it has gone out, or isn't to go out any more
  bool finished = false;  // so has its thread
  std::thread thread;
};

ReminderTimers::ReminderTimers(Send send) : send_(std::move(send)) {}

ReminderTimers::~ReminderTimers() { End(); }

void ReminderTimers::Start(const std::string& serialNumber, const std::string& target) {
  std::list<Reminder> made, ended;
  Reminder& reminder = made.emplace_back(serialNumber, target);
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

// Ends the drive's reminder, or all of them, and takes out what is to be joined: these, and those
// that have finished by themselves. Only the one on whose thread this runs stays.
std::list<ReminderTimers::Reminder> ReminderTimers::TakeOut(const std::string* serialNumber) {
  std::list<Reminder> ended;
  for (auto next = reminders_.begin(); next != reminders_.end();) {
    const auto reminder = next++;
    const bool meant = !serialNumber || reminder->serialNumber == *serialNumber;
    reminder->ended |= meant;
    if (!meant && !reminder->finished) continue;
    if (reminder->thread.get_id() == std::this_thread::get_id()) continue;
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
  reminder.ended = reminder.finished = true;
}

void ReminderTimers::SendWhenDue(const Reminder& reminder) {
  const auto hasEnded = [&reminder] { return reminder.ended; };
  std::unique_lock lock(mutex_);
  while (!mac::WaitFor(changed_, lock, kRepeat, hasEnded)) {
    if (reminder.due.Left().count() > 0) continue;
    lock.unlock();
    if (send_(reminder.serialNumber, reminder.target)) return;
    lock.lock();
  }
}
