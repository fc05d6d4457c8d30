#include "Dev/App/TalveronSVC/reply_queue.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Pres/TalSVCLib/message.h"
#include "Dev/Pres/TalSVCLib/wire.h"
#include "mac/clock.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVC";
constexpr char kEverybody[] = "ALL";

constexpr unsigned kAttempts = 4;
constexpr std::chrono::milliseconds kBetweenAttempts{200};
constexpr std::chrono::milliseconds kWhileExpected{50};
// A port that vanishes for less than this is taken for one that is being replaced.
constexpr std::chrono::seconds kGrace{2};

// What Say leaves as it was when nothing was sent; and two of the platform's own answers.
constexpr int32_t kNothingSent = 1;
constexpr int32_t kNoAnswer = 0;
constexpr int32_t kAnswerTooLate = -2;

}  // namespace

// What has come of an attempt, the best one last.
enum class ReplyQueue::Outcome {
  kLost,      // nobody is there, or another attempt might be carried out twice
  kSilent,    // there is a port, of somebody who isn't registered
  kExpected,  // it is for a registered user interface, which may take it later
  kTaken,
};

ReplyQueue::ReplyQueue(std::function<std::set<std::string>()> registered)
    : registered_(std::move(registered)) {}

ReplyQueue::~ReplyQueue() { Stop(); }

void ReplyQueue::Start() {
  thread_ = std::thread([this] { ProcessUIResp(); });
}

void ReplyQueue::Push(UIRespData answer) {
  std::lock_guard lock(mutex_);
  queue_.push_back(std::move(answer));
  changed_.notify_one();
}

void ReplyQueue::Stop() {
  {
    std::lock_guard lock(mutex_);
    stopping_ = true;
    changed_.notify_all();
  }
  if (thread_.joinable()) thread_.join();
}

void ReplyQueue::ProcessUIResp() {
  std::unique_lock lock(mutex_);
  const auto stopping = [this] { return stopping_; };
  for (unsigned attempt = 1;; ++attempt) {
    changed_.wait(lock, [this] { return stopping_ || !queue_.empty(); });
    if (stopping_) return;
    const UIRespData answer = queue_.front();

    lock.unlock();
    const std::optional<Pause> again =
        AtBoundary(kModule, __func__, std::nullopt, [&] { return Attempt(answer, attempt); });
    lock.lock();

    if (again) {
      mac::WaitFor(changed_, lock, *again, stopping);
    } else {
      queue_.pop_front();
      attempt = 0;
    }
  }
}

// None: the answer has left, or is given up. Else how long to wait before the next attempt.
std::optional<ReplyQueue::Pause> ReplyQueue::Attempt(const UIRespData& answer, unsigned attempt) {
  const std::set<std::string> registered = registered_();
  ForgetOthers(registered);
  const bool toAll = answer.target == kEverybody;
  const unsigned attempts = answer.retry && !toAll ? kAttempts : 1;

  Outcome best = Outcome::kLost;
  std::vector<std::string> failed;
  for (const std::string& port : toAll ? registered : std::set<std::string>{answer.target}) {
    const Outcome outcome = SendTo(port, answer.message, registered.count(port) != 0);
    if (outcome != Outcome::kTaken) failed.push_back(port);
    best = std::max(best, outcome);
  }

  const bool mayTake = best == Outcome::kSilent || best == Outcome::kExpected;
  if (mayTake && attempt < attempts) return kBetweenAttempts;
  if (attempt <= attempts) {
    for (const std::string& port : failed) {
      TP_LOG(kModule, Failure,
             "There is no UI[" << port << "], error code:" << GetTalErrorCode(123));
    }
  }
  if (best == Outcome::kExpected) return kWhileExpected;
  return std::nullopt;
}

ReplyQueue::Outcome ReplyQueue::SendTo(const std::string& port, const std::string& message,
                                       bool registered) {
  MsgXPort request, reply;
  request.Set(message);
  int32_t status = kNothingSent;
  const bool taken = MsgXPortClient(port).Say(request, reply, &status);
  if (status == kNothingSent) {
    const bool lost = !registered || !WireText(message) || HasBeenMissing(port);
    return lost ? Outcome::kLost : Outcome::kExpected;
  }
  missing_.erase(port);
  if (taken || status == kAnswerTooLate) return Outcome::kTaken;
  if (status == kNoAnswer) return Outcome::kLost;
  return registered ? Outcome::kExpected : Outcome::kSilent;
}

// Who leaves and registers again is expected anew.
void ReplyQueue::ForgetOthers(const std::set<std::string>& registered) {
  for (auto port = missing_.begin(); port != missing_.end();) {
    port = registered.count(port->first) ? std::next(port) : missing_.erase(port);
  }
}

bool ReplyQueue::HasBeenMissing(const std::string& port) {
  const std::chrono::microseconds now = mac::Uptime();
  return now - missing_.try_emplace(port, now).first->second >= kGrace;
}
