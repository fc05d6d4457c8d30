// The error text behind every "error code:" in the service's log.

#pragma once

#include <string>

// Code 112 is "T090014112". It follows the colon without a blank.
inline std::string GetTalErrorCode(unsigned int code) { return "T090014" + std::to_string(code); }
