// Keys to the maker's own commands: settings of the installation.

#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Throws `ZORCommandsLExcept` when the installation has no such key of `length` bytes. Wipe it
// after use.
std::vector<uint8_t> VendorKey(const char* name, size_t length);
