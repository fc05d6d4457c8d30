#include "Dev/Foun/encoding.h"

#include <gtest/gtest.h>

#include <numeric>

namespace {

using Bytes = std::vector<unsigned char>;

Bytes BytesOf(const std::string& text) { return {text.begin(), text.end()}; }

Bytes Decoded(const std::string& text) {
  Bytes bytes = {1, 2, 3};
  tp_encoder::Base64Decode(bytes, text);
  return bytes;
}

}  // namespace

TEST(Encoding, Base64) {
  const struct {
    std::string plain, encoded;
  } cases[] = {{"", ""},
               {"f", "Zg=="},
               {"fo", "Zm8="},
               {"foo", "Zm9v"},
               {"foobar", "Zm9vYmFy"},
               {std::string(1, '\0'), "AA=="},
               {"\xFB\xFF\xFE", "+//+"}};
  for (const auto& [plain, encoded] : cases) {
    std::string text = "old";
    tp_encoder::Base64Encode(text, BytesOf(plain));
    EXPECT_EQ(text, encoded);
    EXPECT_EQ(Decoded(encoded), BytesOf(plain)) << encoded;
  }
}

TEST(Encoding, DecodingEndsAtTheFirstForeignCharacter) {
  EXPECT_EQ(Decoded("Zm9v\nYmFy"), BytesOf("foo"));
  EXPECT_EQ(Decoded("Zm9vYmE"), BytesOf("fooba"));
  EXPECT_EQ(Decoded("Zm9vY"), BytesOf("foo"));
}

TEST(Encoding, StoredTextIsEverySecondByteTurnedRight) {
  EXPECT_EQ(tp_encoder::ConvertBackToBase64String({0x82, 0xFF, 0x03}), "A\x81");
  EXPECT_EQ(tp_encoder::ConvertBackToBase64String({}), "");
}

TEST(Cipher, UndoesItselfAtEveryLength) {
  for (size_t length : {0, 1, 32, 33, 256}) {
    Bytes plain(length);
    std::iota(plain.begin(), plain.end(), 0);
    const Bytes hidden = tp_cipher::Encryption(plain);
    EXPECT_EQ(hidden == plain, length == 0);
    EXPECT_EQ(tp_cipher::Decryption(hidden), plain);

    Bytes once = plain;
    tp_cipher::Encrypt(once);
    tp_cipher::Decrypt(reinterpret_cast<char*>(once.data()), once.size());
    EXPECT_EQ(once, plain);
  }
}

// Installed programs of both sides exchange texts in this form.
TEST(Cipher, FormStaysAsItIs) {
  std::string text;
  tp_encoder::Base64Encode(text, tp_cipher::Encryption(BytesOf("secret")));
  EXPECT_EQ(text, "ixSyWXyd");
}
