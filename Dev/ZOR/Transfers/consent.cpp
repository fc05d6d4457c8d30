#include "Dev/ZOR/Transfers/consent.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/loaded_library.h"
#include "mac/clock.h"

namespace {

constexpr std::chrono::minutes kPatience{1};

struct Questions {
  std::mutex guard;
  std::condition_variable answered;
  std::map<uint64_t, Consent> cards;  // by their registry entries, which no other card gets
  // This code, for as long as a dialog may be open.
  const LoadedLibrary library{"SILUX"};
};

// Never destroyed: a dialog may still be open when the process ends.
Questions& TheQuestions() {
  static Questions& questions = *new Questions;
  return questions;
}

void Ask(uint64_t card, const std::function<Consent()>& ask) {
  const Consent answer = AtBoundary(L"SILUX", "_GetAuthorization", Consent::kFailed, ask);
  Questions& questions = TheQuestions();
  const std::lock_guard lock(questions.guard);
  questions.cards[card] = answer;
  questions.answered.notify_all();
}

}  // namespace

bool AskAdministratorFor(uint64_t card, std::function<Consent()> ask) {
  Questions& questions = TheQuestions();
  std::unique_lock lock(questions.guard);
  Consent& answer = questions.cards.try_emplace(card, Consent::kFailed).first->second;
  if (answer == Consent::kOpen || answer == Consent::kRefused) return false;
  std::thread([card, ask = std::move(ask)] { Ask(card, ask); }).detach();
  answer = Consent::kOpen;
  mac::AwaitOther(questions.answered, lock, kPatience, [&] { return answer != Consent::kOpen; });
  return answer == Consent::kGranted;
}
