/*
 * Computes SHA-224, SHA-256, SHA-384 and SHA-512 with one set of templates: a width type supplies
 * the word, the rounds and the rotations, and the exported functions choose a width, a start state
 * and a digest length. A message runs from Start through Absorb, which compresses whole blocks and
 * keeps the rest in the context, to End, which pads and writes out the state. Start and Absorb
 * keep compressed plus buffered equal to the length so far, with buffered below one block. After
 * End a context needs Start again, because the padding has gone into its state.
 */
#include "Dev/Crypto/digests.h"

#include <algorithm>
#include <cstring>

#include "Dev/Crypto/digest_tables.h"

namespace {

// The two widths of SHA-2 differ in their words, rounds and rotations.
struct Narrow {
  using Word = uint32_t;
  using Context = CC_SHA256_CTX;
  static constexpr const Word* kConstants = sha256_k;
  static constexpr int kRounds = 64;
  static constexpr int kSum0[3] = {2, 13, 22}, kSum1[3] = {6, 11, 25};
  // Mix rotates by the first two numbers and shifts by the third, while Sum rotates by all three.
  static constexpr int kMix0[3] = {7, 18, 3}, kMix1[3] = {17, 19, 10};
};
struct Wide {
  using Word = uint64_t;
  using Context = CC_SHA512_CTX;
  static constexpr const Word* kConstants = sha512_k;
  static constexpr int kRounds = 80;
  static constexpr int kSum0[3] = {28, 34, 39}, kSum1[3] = {14, 18, 41};
  static constexpr int kMix0[3] = {1, 8, 7}, kMix1[3] = {19, 61, 6};
};

// 16 words: 64 bytes for Narrow and 128 for Wide. A context's buffer holds two blocks, which End
// needs when the padding spills over.
template <class Width>
constexpr uint32_t kBlock = 16 * sizeof(typename Width::Word);

// bits must lie between 1 and the width of the word less one: at 0 the left shift would be by the
// full width, which is undefined.
template <class Word>
Word Rotate(Word x, int bits) {
  return x >> bits | x << (8 * int(sizeof(Word)) - bits);
}

template <class Word>
Word Sum(Word x, const int (&bits)[3]) {
  return Rotate(x, bits[0]) ^ Rotate(x, bits[1]) ^ Rotate(x, bits[2]);
}

template <class Word>
Word Mix(Word x, const int (&bits)[3]) {
  return Rotate(x, bits[0]) ^ Rotate(x, bits[1]) ^ x >> bits[2];
}

template <class Word>
Word ReadWord(const uint8_t* bytes) {
  Word word = 0;
  for (size_t i = 0; i < sizeof(Word); ++i) word = word << 8 | bytes[i];
  return word;
}

template <class Width>
void CompressBlock(typename Width::Word* state, const uint8_t* block) {
  using Word = typename Width::Word;
  Word w[Width::kRounds];
  for (int i = 0; i < 16; ++i) w[i] = ReadWord<Word>(block + i * sizeof(Word));
  // Word i draws on words i - 16 to i - 2, so the schedule has to grow in ascending order.
  for (int i = 16; i < Width::kRounds; ++i) {
    w[i] = Mix(w[i - 2], Width::kMix1) + w[i - 7] + Mix(w[i - 15], Width::kMix0) + w[i - 16];
  }

  Word a = state[0], b = state[1], c = state[2], d = state[3];
  Word e = state[4], f = state[5], g = state[6], h = state[7];
  for (int i = 0; i < Width::kRounds; ++i) {
    Word t1 = h + Sum(e, Width::kSum1) + ((e & f) ^ (~e & g)) + Width::kConstants[i] + w[i];
    Word t2 = Sum(a, Width::kSum0) + ((a & b) ^ (a & c) ^ (b & c));
    h = g, g = f, f = e, e = d + t1;
    d = c, c = b, b = a, a = t1 + t2;
  }
  const Word result[8] = {a, b, c, d, e, f, g, h};
  for (int i = 0; i < 8; ++i) state[i] += result[i];
}

template <class Width>
void Compress(typename Width::Context* context, const uint8_t* blocks, int32_t count) {
  for (; count > 0; --count, blocks += kBlock<Width>) CompressBlock<Width>(context->state, blocks);
}

template <class Width>
void Start(typename Width::Context* context, const typename Width::Word* state) {
  context->compressed = context->buffered = 0;
  std::copy_n(state, 8, context->state);
}

// Whole blocks go straight from the message into the state; the buffer holds what is left over.
template <class Width>
void Absorb(typename Width::Context* context, const void* data, uint32_t length) {
  constexpr uint32_t block = kBlock<Width>;
  const uint8_t* bytes = static_cast<const uint8_t*>(data);
  // A started block is filled up first, or bytes would enter the state out of order. With 60 bytes
  // waiting in a Narrow context and 100 arriving, 4 complete the block, 64 go straight in and 32
  // wait.
  if (context->buffered > 0 || length < block) {
    uint32_t taken = std::min(length, block - context->buffered);
    std::copy_n(bytes, taken, context->buffer + context->buffered);
    context->buffered += taken;
    if (context->buffered < block) return;
    Compress<Width>(context, context->buffer, 1);
    context->compressed += block;
    bytes += taken;
    length -= taken;
  }
  Compress<Width>(context, bytes, int32_t(length / block));
  context->compressed += length / block * block;
  context->buffered = length % block;
  std::copy_n(bytes + length - context->buffered, context->buffered, context->buffer);
}

// The message ends with a bit 1, zeros, and its length in bits at the end of the last block.
template <class Width>
void End(typename Width::Context* context, uint8_t* digest, uint32_t length) {
  using Word = typename Width::Word;
  uint32_t used = context->buffered;
  // The bit 1 takes a byte and the length field two words. Narrow therefore pads within one block
  // up to 55 waiting bytes and Wide up to 111; beyond that a second block follows.
  uint32_t blocks = used + 1 + 2 * sizeof(Word) > kBlock<Width> ? 2 : 1;
  uint8_t* end = context->buffer + blocks * kBlock<Width>;
  std::fill(context->buffer + used, end, 0);
  context->buffer[used] = 0x80;
  uint32_t bits = 8 * (context->compressed + used);
  // Fills the lowest four bytes of the length field from the last one backwards; the others are
  // zero from the fill above. A message of three bytes has 24 bits, so the last byte is 0x18.
  for (int i = 1; i <= 4; ++i, bits >>= 8) end[-i] = uint8_t(bits);
  Compress<Width>(context, context->buffer, int32_t(blocks));

  for (uint32_t i = 0; i < length; ++i) {
    // Takes each word from its top byte down: byte 5 of a Narrow digest is word 1 shifted right by
    // 16. A length of 28 or 48 leaves out the last words of the state.
    uint32_t shift = 8 * (sizeof(Word) - 1 - i % sizeof(Word));
    digest[i] = uint8_t(context->state[i / sizeof(Word)] >> shift);
  }
}

}  // namespace

void CC_SHA224_Init(CC_SHA256_CTX* context) { Start<Narrow>(context, sha224_h0); }
void CC_SHA256_Init(CC_SHA256_CTX* context) { Start<Narrow>(context, sha256_h0); }
void CC_SHA384_Init(CC_SHA512_CTX* context) { Start<Wide>(context, sha384_h0); }
void CC_SHA512_Init(CC_SHA512_CTX* context) { Start<Wide>(context, sha512_h0); }

void CC_SHA224_Update(CC_SHA256_CTX* context, const void* data, uint32_t length) {
  Absorb<Narrow>(context, data, length);
}
void CC_SHA256_Update(CC_SHA256_CTX* context, const void* data, uint32_t length) {
  Absorb<Narrow>(context, data, length);
}
void CC_SHA384_Update(CC_SHA512_CTX* context, const void* data, uint32_t length) {
  Absorb<Wide>(context, data, length);
}
void CC_SHA512_Update(CC_SHA512_CTX* context, const void* data, uint32_t length) {
  Absorb<Wide>(context, data, length);
}

void CC_SHA224_Final(CC_SHA256_CTX* context, uint8_t* digest) { End<Narrow>(context, digest, 28); }
void CC_SHA256_Final(CC_SHA256_CTX* context, uint8_t* digest) { End<Narrow>(context, digest, 32); }
void CC_SHA384_Final(CC_SHA512_CTX* context, uint8_t* digest) { End<Wide>(context, digest, 48); }
void CC_SHA512_Final(CC_SHA512_CTX* context, uint8_t* digest) { End<Wide>(context, digest, 64); }

void CC_SHA256_Operate(CC_SHA256_CTX* context, const CC_CHUNK* chunks, uint32_t count,
                       uint8_t* digest) {
  CC_SHA256_Init(context);
  for (uint32_t i = 0; i < count; ++i) CC_SHA256_Update(context, chunks[i].data, chunks[i].length);
  CC_SHA256_Final(context, digest);
}

// Works on the state alone: buffer and counts do not change, so these blocks are missing from the
// length that Final writes.
void CC_SHA256_Transf(CC_SHA256_CTX* context, const uint8_t* blocks, int32_t count) {
  Compress<Narrow>(context, blocks, count);
}
void CC_SHA512_Transf(CC_SHA512_CTX* context, const uint8_t* blocks, int32_t count) {
  Compress<Wide>(context, blocks, count);
}
