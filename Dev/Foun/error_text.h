// How a library names an error in its log: by its own prefix and a number.
//
//   constexpr ErrorText GetTalErrorCode{"T090014"};
//   TP_LOG(kModule, Failure, "Failed to set time, error code:" << GetTalErrorCode(115));
//
// gives "... error code:T090014115".

#pragma once

#include <string>

struct ErrorText {
  const char* prefix;
  std::string operator()(unsigned code) const { return prefix + std::to_string(code); }
};
