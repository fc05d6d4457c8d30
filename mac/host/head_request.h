// Asks a server with HEAD how long a file is.

#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>

namespace mac::host {

// http and https; the latter trusts the .crt files beside the product's libraries. None: no answer.
// -1: no length announced.
std::optional<int64_t> AnnouncedLength(const std::string& url, std::chrono::seconds limit);

}  // namespace mac::host
