// How a text travels: as UTF-8, without a terminator.

#pragma once

#include <optional>
#include <string>

// Up to the first NUL. None when it isn't UTF-8.
std::optional<std::string> WireText(const std::string& bytes);
