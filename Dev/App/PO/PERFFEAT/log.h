// How the performance optimisation signs its log records.

#pragma once

#include "Dev/Foun/error_text.h"
#include "Dev/Foun/logger.h"

inline constexpr wchar_t kModule[] = L"PERFFEAT";
inline constexpr ErrorText GetTalErrorCode{"T090351"};
