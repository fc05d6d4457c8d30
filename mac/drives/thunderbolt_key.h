// The RSA key by which passwords travel to the Thunderbolt drive.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

inline constexpr std::size_t kModulus = 256;  // bytes; the exponent is 65537

// The drive's key, made when it is first asked for.
Bytes ModulusOf(Drive&);

// What an RSAES-OAEP cipher of `kModulus` bytes holds: SHA-256 for label and mask, the label empty.
// Refused: it was not made for this drive.
Bytes Decipher(const Drive&, const std::uint8_t* cipher);

}  // namespace mac::drives
