// Bytes as they travel: numbers of either order, padded texts, and how they are kept in a state.

#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "mac/property_list.h"

namespace mac::drives {

using Bytes = std::vector<std::uint8_t>;

std::uint64_t Little(const std::uint8_t* at, std::size_t width);
std::uint64_t Big(const std::uint8_t* at, std::size_t width);
void PutLittle(std::uint8_t* at, std::size_t width, std::uint64_t number);
void PutBig(std::uint8_t* at, std::size_t width, std::uint64_t number);
void PutText(std::uint8_t* at, std::size_t width, const std::string& text);  // cut; blanks behind

Value ToValue(const Bytes&);  // as data, for a state
Bytes ToBytes(const Value&);  // of data and texts; empty when missing

std::string Hex(const std::uint8_t* at, std::size_t length);  // capital digits

}  // namespace mac::drives
