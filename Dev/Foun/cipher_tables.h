// The tables of the byte scrambler.

#pragma once

#include <array>

namespace tp_cipher {

extern const std::array<unsigned char, 256> SBOX, RSBOX;
extern const std::array<unsigned char, 32> KEY;

}  // namespace tp_cipher
