// Programs that somebody waits for. A question that hangs costs whoever asks it first a minute, and
// all others nothing: it isn't asked again until another minute has passed. That is known to all
// libraries of the process. An order is always tried.

#pragma once

#include <chrono>
#include <string>

#include "mac/process.h"

namespace mac {

inline constexpr std::chrono::seconds kPatience{60};

// Starts the task, and waits for its end. False: it could not be started, or was still running
// after `limit` and has been ended with all that it had started; or this question has hung lately.
// All who ask the same give it the same name. Whatever has no name is an order.
bool runToItsEnd(NSTask&, std::chrono::seconds limit = kPatience, const std::string& question = {});

// For who knows that it answers again: it is started at once.
void forgetThatItHung(const std::string& question);

}  // namespace mac
