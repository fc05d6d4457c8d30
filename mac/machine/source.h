// For makers of run-loop sources, beside mac/run_loop.h.
#pragma once

#include "mac/run_loop.h"

namespace mac {

// Runs `work` once: when the source is invalidated, or when nobody holds it any more.
void AtEndOf(const CFRunLoopSourceRef&, std::function<void()> work);

}  // namespace mac
