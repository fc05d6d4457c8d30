// How the plug-in names itself and its errors in the log.

#pragma once

#include "Dev/Foun/error_text.h"
#include "Dev/Foun/logger.h"

inline constexpr wchar_t kModule[] = L"DIAGFEAT";
inline constexpr ErrorText GetTalErrorCode{"T090341"};
