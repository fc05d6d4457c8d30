// The service, as the host knows it.

#pragma once

#include <sys/types.h>

#include <optional>

#include "mac/process.h"

inline constexpr char kServicePort[] = "TalSVC";
inline constexpr char kServiceProgram[] = "OrvendaTalveronSVC";

// This user's.
inline std::optional<pid_t> FindService() {
  return mac::FindProgram(kServiceProgram, mac::getuid());
}
