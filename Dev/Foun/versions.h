// How versions of the product, its modules and firmware are compared.

#pragma once

#include <string>
#include <string_view>

// Versions with dots are compared part by part, as numbers: 5.9 is older than 5.10, and 8.3 is
// 8.3.0. Everything else is compared byte by byte.
bool IsOlder(std::string_view version, std::string_view than);
bool IsOlder(std::wstring_view version, std::wstring_view than);
