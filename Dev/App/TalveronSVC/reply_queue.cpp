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
  const std::set<std::string> targets = toAll ? registered_() : std::set{answer.target};
  const auto text = std::make_shared<const std::string>(std::move(answer.message));
  std::lock_guard lock(mutex_);
  if (state_ == State::kStopped) return;
  for (const std::string& port : targets) Of(port).Push(text, answer.retry && !toAll);
}

void ReplyQueue::Stop() {
  std::map<std::string, std::unique_ptr<PortQueue>> ports;
  {
    std::lock_guard lock(mutex_);
    state_ = State::kStopped;
    ports.swap(ports_);
  }
  for (auto& port : ports) port.second->Stop();  // all at once, before the first is waited for
}

PortQueue& ReplyQueue::Of(const std::string& port) {
  std::unique_ptr<PortQueue>& queue = ports_[port];
  if (!queue) {
    queue = std::make_unique<PortQueue>(port, [this, port] { return registered_().count(port); });
    if (state_ == State::kRunning) queue->Start();
  }
  return *queue;
}
