// The telemetry engine's files in the user's product folder. Whoever installs the product makes the
// folder.

#pragma once

#include <cstdint>
#include <string>

#include "Dev/Foun/filesystem.h"

// `name` begins with a slash.
ghc::filesystem::path ProductFile(const std::wstring& name);

// The time in them: nanoseconds since 1970, in whole microseconds.
int64_t Nanoseconds();
