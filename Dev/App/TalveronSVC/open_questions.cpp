/*
 * Runs each question on a detached thread and passes its result on only while the asker is there.
 */
#include "Dev/App/TalveronSVC/open_questions.h"

#include <thread>

#include "Dev/Foun/boundary.h"

namespace {
constexpr wchar_t kModule[] = L"TalSVC";
}  // namespace

void OpenQuestions::Ask(std::function<bool()> ask, std::function<void(bool)> answered) {
  const auto wait = [listener = listener_, ask = std::move(ask), answered] {
    const bool answer = AtBoundary(kModule, "Ask", false, ask);
    // Held during the callback, so End waits for a running one, and `answered` must not call End.
    const std::lock_guard lock(listener->mutex);
    if (listener->isThere) AtBoundary(kModule, "Ask", [&] { answered(answer); });
  };
  if (!AtBoundary(kModule, __func__, [&] { std::thread(wait).detach(); })) answered(false);
}

void OpenQuestions::End() {
  const std::lock_guard lock(listener_->mutex);
  listener_->isThere = false;
}
