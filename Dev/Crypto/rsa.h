// RSA on big-endian octet strings.
//
// The low 16 bits of an operation's identifier name its encoding, the high 16 bits the hash
// (encodings.h): `CC_HASH_SHA256 << 16 | CC_RSAES_OAEP`. Results: 0 success; -1 an argument, the
// key or the block is no good, or there are no random bytes; -2 no memory (cc::kNoMemory when the
// power itself lacks it), or the message is too long for PKCS #1 v1.5. A modulus that is zero or
// even is refused. After a failure nothing was written but perhaps the length of a message. Keys
// and messages leave no trace in memory.

#pragma once

#include <cstdint>

#include "Dev/Crypto/encodings.h"

extern "C" {

// n, e and d: bits / 8 bytes each. `bits` is a multiple of 64. Out-lengths may be null, here and
// below.
int32_t cc_RSA_genKeypair(uint32_t bits, uint8_t* n, uint32_t* nLen, uint8_t* e, uint32_t* eLen,
                          uint8_t* d, uint32_t* dLen);

// C takes nLen bytes.
int32_t cc_RSA_encrypt(uint32_t id, const uint8_t* n, uint32_t nLen, const uint8_t* e,
                       uint32_t eLen, const uint8_t* M, uint32_t mLen, uint8_t* C, uint32_t* cLen);

// M takes the message, which is at most nLen - 11 bytes long for PKCS #1 v1.5, nLen - 66 for OAEP,
// and nLen without an encoding.
int32_t cc_RSA_decrypt(uint32_t id, const uint8_t* n, uint32_t nLen, const uint8_t* d,
                       uint32_t dLen, const uint8_t* C, uint32_t cLen, uint8_t* M, uint32_t* mLen);

// H is a hash. S takes nLen bytes.
int32_t cc_RSA_sign(uint32_t id, const uint8_t* n, uint32_t nLen, const uint8_t* d, uint32_t dLen,
                    const uint8_t* H, uint32_t hLen, uint8_t* S, uint32_t* sLen);

// 0 says that the check ran. What it found is the verdict: 1 valid, -1 invalid, -2 no memory.
int32_t cc_RSA_verify(uint32_t id, const uint8_t* n, uint32_t nLen, const uint8_t* e, uint32_t eLen,
                      const uint8_t* H, uint32_t hLen, const uint8_t* S, uint32_t sLen,
                      int32_t* verdict);

// -1 when all bytes are zero, else 0.
int32_t _AllZeroCheck(const uint8_t* bytes, uint32_t length);
}
