/*
 * Gives each addressed port a queue of its own, made on first use. Push works out the targets,
 * clears away idle queues of unregistered ports, and queues one shared text at each target. One
 * mutex guards the state and the map of queues.
 */
#include "Dev/App/TalveronSVC/reply_queue.h"

#include <utility>

namespace {
constexpr char kEverybody[] = "ALL";
}  // namespace

ReplyQueue::ReplyQueue(std::function<std::set<std::string>()> registered)
    : registered_(std::move(registered)) {}

void ReplyQueue::Start() {
  std::lock_guard lock(mutex_);
  state_ = State::kRunning;
  for (auto& port : ports_) port.second->Start();
}

void ReplyQueue::Push(UIRespData answer) {
  const bool toAll = answer.target == kEverybody;
  // Asked before the lock is taken, as the callback may lock something itself.
  const std::set<std::string> registered = registered_();
  const std::set<std::string> targets = toAll ? registered : std::set{answer.target};
  const auto text = std::make_shared<const std::string>(std::move(answer.message));
  Queues done;  // ends without the lock
  std::lock_guard lock(mutex_);
  if (state_ == State::kStopped) return;
  done = TakeIdle(registered);
  for (const std::string& port : targets) Of(port).Push(text, answer.retry && !toAll);
}

// Anybody may name any port as his own, and ask for an answer there.
ReplyQueue::Queues ReplyQueue::TakeIdle(const std::set<std::string>& registered) {
  Queues idle;
  for (auto next = ports_.begin(); next != ports_.end();) {
    const auto queue = next++;
    // The queue of an unregistered port stays while it is busy, so what it still holds isn't
    // dropped.
    if (registered.count(queue->first) == 0 && queue->second->IsIdle())
      idle.insert(ports_.extract(queue));
  }
  return idle;
}

void ReplyQueue::Stop() {
  Queues ports;
  {
    std::lock_guard lock(mutex_);
    state_ = State::kStopped;
    // The queues are stopped outside the lock; a Push that comes meanwhile sees kStopped and makes
    // no new one.
    ports.swap(ports_);
  }
  for (auto& port : ports) port.second->Stop();  // all at once, before the first is waited for
}

PortQueue& ReplyQueue::Of(const std::string& port) {
  std::unique_ptr<PortQueue>& queue = ports_[port];
  if (!queue) {
    queue = std::make_unique<PortQueue>(port, [this, port] { return registered_().count(port); });
    // One made before the start is left for Start, which goes through the whole map.
    if (state_ == State::kRunning) queue->Start();
  }
  return *queue;
}
