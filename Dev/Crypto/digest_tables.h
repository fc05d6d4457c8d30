// The constants of SHA-2 (FIPS 180-4): fractions of the roots of the first primes.

#pragma once

#include <cstdint>

extern const uint32_t sha224_h0[8], sha256_h0[8], sha256_k[64];
extern const uint64_t sha384_h0[8], sha512_h0[8], sha512_k[80];
