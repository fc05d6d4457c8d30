// Numbers and bytes as texts, the same for JSON, property lists and typed options. None of it
// follows the process's locale.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "mac/property_list.h"

namespace mac::machine {

std::string Utf8(char32_t code);
std::string Digits(const Value& number);  // a real one always shows that it is one: "2.0"
std::optional<double> RealNumber(const std::string& text);  // blanks around it are left out

std::string Hex(std::string_view bytes);       // capitals
std::string LowerHex(std::string_view bytes);  // as digests are written
std::optional<std::string> FromHex(const std::string&);
std::string Base64(const std::string& bytes);
std::optional<std::string> FromBase64(const std::string&);  // blanks are left out

}  // namespace mac::machine
