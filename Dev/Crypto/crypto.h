// The in-house cryptography: RSA with the encodings of PKCS #1, the SHA-2 digests, random bytes.
//
// Everything is a function over records and buffers of the caller. The result is a status: 0 is
// success, a negative number tells the failure. Nothing is kept between calls, so any number of
// threads may compute at once, each on its own records.

#pragma once

#include "Dev/Crypto/digests.h"
#include "Dev/Crypto/encodings.h"
#include "Dev/Crypto/random.h"
#include "Dev/Crypto/rsa.h"

// Beneath RSA, from the bottom up: digits.h, numbers.h, modular.h, primes.h; and conversions.h
// between numbers and octets or texts.
