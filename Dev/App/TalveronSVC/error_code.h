// The error text behind every "error code:" in the service's log.

#pragma once

#include "Dev/Foun/error_text.h"

// It follows the colon without a blank.
inline constexpr ErrorText GetTalErrorCode{"T090014"};
