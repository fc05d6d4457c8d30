/*
 * Compares four SHA-2 digests with OpenSSL's on random messages, then checks the call that takes a
 * message as a list of chunks. One helper feeds our side in pieces while the other hashes the
 * whole message at once, so a mistake in carrying a partial block over to the next update shows as
 * a difference.
 */
#include "Dev/Crypto/digests.h"

#include <gtest/gtest.h>
#include <openssl/evp.h>

#include <functional>
#include <random>
#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;

// A digest in pieces of random lengths.
template <class Context>
Bytes Ours(void (*init)(Context*), void (*update)(Context*, const void*, uint32_t),
           void (*final)(Context*, uint8_t*), size_t length, const Bytes& message,
           std::mt19937& random) {
  Context context;
  init(&context);
  for (size_t done = 0; done < message.size();) {
    // A piece has 0 to 299 bytes, so updates may be empty, end inside a block or span several. An
    // empty message gets no update at all.
    size_t piece = std::min<size_t>(random() % 300, message.size() - done);
    update(&context, message.data() + done, uint32_t(piece));
    done += piece;
  }
  Bytes digest(length + 1, 0xEE);
  final(&context, digest.data());
  EXPECT_EQ(0xEE, digest.back()) << "writes too much";
  digest.pop_back();
  return digest;
}

Bytes Theirs(const EVP_MD* kind, const Bytes& message) {
  Bytes digest(size_t(EVP_MD_get_size(kind)));
  EVP_Digest(message.data(), message.size(), digest.data(), nullptr, kind, nullptr);
  return digest;
}

// Every length up to a few blocks, then longer ones.
TEST(Digests, AgreeWithOpenSsl) {
  std::mt19937 random;
  // Padding depends on the length: in SHA-256, 55 bytes still fit one block with their padding,
  // while 56 need a second.
  for (size_t i = 0; i < 1500 && !HasFailure(); ++i) {
    Bytes message(i < 1000 ? i : random() % 10000);
    for (uint8_t& byte : message) byte = uint8_t(random());
    SCOPED_TRACE(message.size());
    EXPECT_EQ(Theirs(EVP_sha224(), message),
              Ours(CC_SHA224_Init, CC_SHA224_Update, CC_SHA224_Final, 28, message, random));
    EXPECT_EQ(Theirs(EVP_sha256(), message),
              Ours(CC_SHA256_Init, CC_SHA256_Update, CC_SHA256_Final, 32, message, random));
    EXPECT_EQ(Theirs(EVP_sha384(), message),
              Ours(CC_SHA384_Init, CC_SHA384_Update, CC_SHA384_Final, 48, message, random));
    EXPECT_EQ(Theirs(EVP_sha512(), message),
              Ours(CC_SHA512_Init, CC_SHA512_Update, CC_SHA512_Final, 64, message, random));
  }
}

TEST(Digests, ChunksAreOneMessage) {
  const Bytes message(200, 'x');
  // 70 + 0 + 130 bytes make up the 200, and the empty chunk may have a null pointer. The context
  // needs no Init before this call, nor between the two.
  const CC_CHUNK chunks[] = {{message.data(), 70}, {nullptr, 0}, {message.data(), 130}};
  CC_SHA256_CTX context;
  Bytes digest(32);
  CC_SHA256_Operate(&context, chunks, 3, digest.data());
  EXPECT_EQ(Theirs(EVP_sha256(), message), digest);
  CC_SHA256_Operate(&context, nullptr, 0, digest.data());
  EXPECT_EQ(Theirs(EVP_sha256(), {}), digest);
}

}  // namespace
