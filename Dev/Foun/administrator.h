// What every request for administrator rights shows the user.

#pragma once

#include <string>

#include "mac/authorization.h"

namespace OSAL {

// The user's language as the product names it: "Eng", "Jap", ...
std::string GetTalLang();

// A request with this text and the product's icon. Empty when the host can't make one.
mac::AuthorizationRef RequestWithPrompt(const std::string& prompt);

}  // namespace OSAL
