// The SHA-2 digests.
//
// A digest takes Init, any number of Updates and one Final on a context of the caller, which is not
// wiped. Messages must be shorter than 2^29 bytes: the length is counted in 32 bits.

#pragma once

#include <cstdint>

extern "C" {

// For SHA-224, too.
struct CC_SHA256_CTX {
  uint32_t compressed;  // bytes of whole blocks that are in the state
  uint32_t buffered;    // bytes that wait for the rest of their block
  uint8_t buffer[128];
  uint32_t state[8];
};

// For SHA-384, too.
struct CC_SHA512_CTX {
  uint32_t compressed;
  uint32_t buffered;
  uint8_t buffer[256];
  uint64_t state[8];
};

// A piece of a message.
struct CC_CHUNK {
  const uint8_t* data;
  uint32_t length;
};

void CC_SHA224_Init(CC_SHA256_CTX* context);
void CC_SHA224_Update(CC_SHA256_CTX* context, const void* data, uint32_t length);
void CC_SHA224_Final(CC_SHA256_CTX* context, uint8_t* digest);  // 28 bytes

void CC_SHA256_Init(CC_SHA256_CTX* context);
void CC_SHA256_Update(CC_SHA256_CTX* context, const void* data, uint32_t length);
void CC_SHA256_Final(CC_SHA256_CTX* context, uint8_t* digest);  // 32 bytes

void CC_SHA384_Init(CC_SHA512_CTX* context);
void CC_SHA384_Update(CC_SHA512_CTX* context, const void* data, uint32_t length);
void CC_SHA384_Final(CC_SHA512_CTX* context, uint8_t* digest);  // 48 bytes

void CC_SHA512_Init(CC_SHA512_CTX* context);
void CC_SHA512_Update(CC_SHA512_CTX* context, const void* data, uint32_t length);
void CC_SHA512_Final(CC_SHA512_CTX* context, uint8_t* digest);  // 64 bytes

// The digest of all chunks in a row.
void CC_SHA256_Operate(CC_SHA256_CTX* context, const CC_CHUNK* chunks, uint32_t count,
                       uint8_t* digest);

// Takes whole blocks of 64 or 128 bytes into the state.
void CC_SHA256_Transf(CC_SHA256_CTX* context, const uint8_t* blocks, int32_t count);
void CC_SHA512_Transf(CC_SHA512_CTX* context, const uint8_t* blocks, int32_t count);
}
