// The word under which this plug-in logs.

#pragma once

#include "Dev/Foun/logger.h"

inline constexpr wchar_t kModule[] = L"SILU17";
