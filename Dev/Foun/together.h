// Work that is done side by side.
//
//   RunTogether(L"SYSINFO", {[&] { ReadSound(&host.sound); }, [&] { ReadCaches(&host.caches); }});

#pragma once

#include <functional>
#include <vector>

// Runs each job on a thread of its own, at the highest priority that an ordinary thread has, and
// returns when all have ended. What one of them throws is logged under `module`, and costs that job
// alone. A job for which the host has no thread left runs on the caller's.
void RunTogether(const wchar_t* module, const std::vector<std::function<void()>>& jobs);
