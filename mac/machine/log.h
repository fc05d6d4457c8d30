// The system log: log/system.log in the machine's folder.
#pragma once

#include <cerrno>
#include <string>

namespace mac::machine {

// One line; when it cannot be written it is lost.
void Log(const std::string& text, const char* sender = program_invocation_short_name) noexcept;

}  // namespace mac::machine
