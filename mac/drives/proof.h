// Proofs: that a drive is genuine, and the digests that they and the passwords are made of.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

Bytes Sha256(const Bytes&);
Bytes Random(std::size_t length);
Bytes operator+(Bytes front, const Bytes& back);

// What the drive answers to the 32 bytes of a challenge: 32 bytes, by its option `genuine` the
// right ones or random ones. Refused: it gives no answer.
Bytes GenuineAnswer(const Drive&, const Bytes& challenge);

// The same in two commands. An answer is handed out once; Refused without a challenge before.
void TakeChallenge(Drive&, const std::uint8_t* page);  // 512 bytes, looked at from 32 to 63
Bytes TakeAnswer(Drive&);                              // 512 bytes

// The digest that a chunk of the secure area must bring: of "SAreaKey" and a challenge.
Bytes AreaDigest(const Bytes& challenge);

}  // namespace mac::drives
