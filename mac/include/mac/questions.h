// Programs that somebody waits for. One that hangs costs its first caller a minute, and all others
// nothing: it isn't started again until another minute has passed. That is known to all libraries
// of the process.

#pragma once

#include <chrono>
#include <string>

#include "mac/process.h"

namespace mac {

inline constexpr std::chrono::seconds kPatience{60};

// Starts the task, and waits for its end. False: it could not be started, or has hung lately, or
// was still running after `limit` and has been ended with all that it had started. What is known to
// hang then is the program with these arguments, or `what` a caller says.
bool runToItsEnd(NSTask&, std::chrono::seconds limit = kPatience, std::string what = {});

// For who knows that it answers again: it is started at once.
void forgetThatItHung(const std::string& what);

}  // namespace mac
