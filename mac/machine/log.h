// The system log: log/system.log in the machine's folder.
#pragma once

#include <string>

namespace mac::machine {

void Log(const std::string& text) noexcept;  // one line; when it cannot be written it is lost

}  // namespace mac::machine
