// The encodings of PKCS #1 v2.1 (RFC 3447), with SHA-256 as the only hash: how a message or a hash
// becomes a block of as many bytes as the modulus, and back.
//
// k is the length of the modulus in bytes. Decoders take a block with its leading zero byte or,
// but for PSS, without it; an out-length may be null.

#pragma once

#include <cstdint>

#include "Dev/Crypto/digests.h"

// Hash and encodings of an operation identifier (rsa.h).
enum : uint32_t {
  CC_HASH_SHA256 = 1023,
  CC_RSASSA_PKCS1_V15 = 1133,
  CC_RSASSA_PSS = 1134,
  CC_RSAES_PKCS1_V15 = 1235,
  CC_RSAES_OAEP = 1236,
  CC_RSA_RAW = 1316,  // the data as they are, zeros on the left
};

extern "C" {

// Encryption. The encoders answer 0 or a code below; the decoders, too, -1 for a block that is
// none. -2: no memory, and in the first one a message that is too long, for which OAEP answers -1.
int32_t ODRM_Enpad_Rsaes_pkcs15(uint8_t* EM, const uint8_t* M, uint32_t mLen, uint32_t k);
int32_t ODRM_Depad_Rsaes_pkcs15(uint8_t* M, uint32_t* mLen, const uint8_t* EM, uint32_t emLen,
                                uint32_t k);
int32_t ODRM_Enpad_Rsaes_oaep(uint8_t* EM, const uint8_t* M, uint32_t mLen, uint32_t k,
                              uint32_t hashId);
int32_t ODRM_Depad_Rsaes_oaep(uint8_t* M, uint32_t* mLen, const uint8_t* EM, uint32_t emLen,
                              uint32_t k, uint32_t hashId);

// Signatures. The checks answer 1 when the block belongs to the hash H, -1 when not, -2 without
// memory.
int32_t ODRM_EMSA_PKCS1_v1_5_Encode(uint8_t* EM, uint32_t k, const uint8_t* H, uint32_t hLen,
                                    uint32_t hashId);
int32_t ODRM_Enpad_Rsassa_pkcs15(uint8_t* EM, uint32_t k, const uint8_t* H, uint32_t hLen,
                                 uint32_t hashId);
int32_t ODRM_Depad_Rsassa_pkcs15(const uint8_t* EM, uint32_t emLen, const uint8_t* H, uint32_t hLen,
                                 uint32_t hashId);
int32_t ODRM_Enpad_Rsassa_pss(uint8_t* EM, uint32_t modBits, const uint8_t* H, uint32_t hLen,
                              uint32_t k, uint32_t hashId);
int32_t ODRM_Depad_Rsassa_pss(const uint8_t* EM, uint32_t modBits, const uint8_t* H, uint32_t hLen,
                              uint32_t k, uint32_t hashId);

// The mask generation function. Writes nothing for another hash.
void ODRM_MGF1(uint32_t hashId, uint8_t* mask, const uint8_t* seed, uint32_t seedLen,
               uint32_t maskLen);

void _GetHash(const CC_CHUNK* chunks, uint32_t count, uint8_t* digest);

// Decodes a PKCS #1 v1.5 block of either type. outLen: room, then the length of the message, also
// when that is too long for the room (-3). -2: the block is none.
int32_t pkcs_1_v1_5_decode(const uint8_t* msg, uint32_t msgLen, uint32_t modBits, uint8_t* out,
                           uint32_t* outLen, int32_t* valid);
}
