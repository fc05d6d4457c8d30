/*
 * Checks ValidateHash() against digests that OpenSSL computes separately, for files from empty to
 * 200001 bytes. Each round rewrites the same file, expects its digest to match, and then spoils
 * one argument at a time.
 */
#include <gtest/gtest.h>
#include <openssl/sha.h>

#include <array>
#include <cstdlib>
#include <string>

#include "Dev/Foun/texts.h"
#include "Dev/Foun/whole_file.h"
#include "outside/include/digestcheck.h"

TEST(ValidateHash, OnlyTheWholeFilesOwnDigest) {
  std::string name = (ghc::filesystem::temp_directory_path() / "digest-XXXXXX").string();
  const ghc::filesystem::path folder = mkdtemp(name.data()), file = folder / "na\xc3\xafve.zip";
  // The file's name isn't plain ASCII, so its conversion to wide characters and back is tested as
  // well.
  const std::wstring path = tp_strutils::UTF8ToWide(file.string());
  for (size_t length : {0, 3, 65536, 200001}) {
    const std::string content(length, 'x');
    ASSERT_TRUE(ReplaceFile(file, content));
    // One byte more than a SHA-256 digest has, so that a length of 33 still stays within the
    // array.
    std::array<unsigned char, 33> digest{};
    SHA256(reinterpret_cast<const unsigned char*>(content.data()), length, digest.data());
    EXPECT_TRUE(ValidateHash(path.c_str(), digest.data(), 32)) << length;
    EXPECT_FALSE(ValidateHash(path.c_str(), digest.data(), 31)) << length;
    EXPECT_FALSE(ValidateHash(path.c_str(), digest.data(), 33)) << length;
    EXPECT_FALSE(ValidateHash(nullptr, digest.data(), 32));
    EXPECT_FALSE(ValidateHash(path.c_str(), nullptr, 32));
    EXPECT_FALSE(ValidateHash(folder.wstring().c_str(), digest.data(), 32)) << "a folder";
    EXPECT_FALSE(ValidateHash((path + L"x").c_str(), digest.data(), 32)) << "missing";
    // One changed bit in the last byte must be noticed. This comes last because it spoils the
    // digest for the other checks.
    digest[31] ^= 1;
    EXPECT_FALSE(ValidateHash(path.c_str(), digest.data(), 32)) << length;
  }
  ghc::filesystem::remove_all(folder);
}
