#include "Dev/App/TalveronSVC/port_queue.h"

#include <utility>

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Pres/TalSVCLib/message.h"
#include "mac/clock.h"
#include "mac/message_port.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVC";

constexpr size_t kMostBytes = 16u << 20;
constexpr unsigned kAttempts = 4;
constexpr std::chrono::milliseconds kBetweenAttempts{200};
constexpr std::chrono::milliseconds kWhileExpected{50};
// A port that vanishes for less than this is taken for one that is being replaced.
constexpr std::chrono::seconds kGrace{2};

}  // namespace

// What has come of an attempt.
enum class PortQueue::Outcome {
  kTaken,
  kLost,      // nobody is there, or another attempt might be carried out twice
  kSilent,    // there is a port, of somebody who isn't registered
  kExpected,  // it is for a registered user interface, which may take it later
};

PortQueue::PortQueue(std::string port, std::function<bool()> isRegistered)
    : port_(std::move(port)), isRegistered_(std::move(isRegistered)) {}

PortQueue::~PortQueue() {
  Stop();
  if (thread_.joinable()) thread_.join();
}

void PortQueue::Push(std::shared_ptr<const std::string> text, bool retry) {
  std::lock_guard lock(mutex_);
  bytes_ += text->size();
  waiting_.push_back({std::move(text), retry ? kAttempts : 1, ++pushed_});
  while (bytes_ > kMostBytes && waiting_.size() > 1) DropOldest();
  changed_.notify_all();
}

void PortQueue::Start() {
  thread_ = std::thread([this] { ProcessUIResp(); });
}

void PortQueue::Stop() {
  std::lock_guard lock(mutex_);
  stopping_ = true;
  changed_.notify_all();
}

bool PortQueue::IsIdle() {
  std::lock_guard lock(mutex_);
  return waiting_.empty();
}

void PortQueue::DropOldest() {
  bytes_ -= waiting_.front().text->size();
  waiting_.pop_front();
}

void PortQueue::ProcessUIResp() {
  const auto stopping = [this] { return stopping_; };
  std::unique_lock lock(mutex_);
  unsigned long number = 0;
  for (unsigned attempt = 1;; ++attempt) {
    if (waiting_.empty()) missing_.reset();
    changed_.wait(lock, [this] { return stopping_ || !waiting_.empty(); });
    if (stopping_) return;
    const Message message = waiting_.front();
    if (std::exchange(number, message.number) != message.number) attempt = 1;

    lock.unlock();
    const std::optional<Pause> again =
        AtBoundary(kModule, __func__, std::nullopt, [&] { return Attempt(message, attempt); });
    lock.lock();

    if (again) {
      mac::WaitFor(changed_, lock, *again, stopping);
    } else if (!waiting_.empty() && waiting_.front().number == number) {
      DropOldest();
    }
  }
}

// None: the message has left, or is given up. Else how long to wait before the next attempt.
std::optional<PortQueue::Pause> PortQueue::Attempt(const Message& message, unsigned attempt) {
  const Outcome outcome = Send(*message.text);
  if (outcome == Outcome::kTaken) return std::nullopt;
  if (outcome != Outcome::kLost && attempt < message.attempts) return kBetweenAttempts;
  if (attempt <= message.attempts) {
    TP_LOG(kModule, Failure,
           "There is no UI[" << port_ << "], error code:" << GetTalErrorCode(123));
  }
  if (outcome == Outcome::kExpected) return kWhileExpected;
  return std::nullopt;
}

PortQueue::Outcome PortQueue::Send(const std::string& text) {
  MsgXPort request, reply;
  request.Set(text);
  const Sent sent = MsgXPortClient(port_).Say(request, reply);
  if (sent == Sent::kTaken) return Outcome::kTaken;
  if (sent == Sent::kNotAnswered) return Outcome::kLost;

  const bool isRegistered = isRegistered_();
  const bool isThere = mac::CFMessagePortCreateRemote(port_) != nullptr;
  if (!isRegistered || isThere) missing_.reset();
  if (isThere) return isRegistered ? Outcome::kExpected : Outcome::kSilent;
  return isRegistered && !HasBeenMissing() ? Outcome::kExpected : Outcome::kLost;
}

bool PortQueue::HasBeenMissing() {
  const std::chrono::microseconds now = mac::Uptime();
  if (!missing_) missing_ = now;
  return now - *missing_ >= kGrace;
}
