// SHA-256 of files, and of data that comes piece by piece. Whoever uses this links OpenSSL::Crypto.

#pragma once

#include <openssl/evp.h>

#include <array>
#include <fstream>
#include <memory>
#include <new>
#include <optional>
#include <string>
#include <vector>

using Digest = std::array<unsigned char, 32>;

class DigestMaker {
 public:
  DigestMaker() {
    if (!context_ || EVP_DigestInit_ex(context_.get(), EVP_sha256(), nullptr) != 1) {
      throw std::bad_alloc();
    }
  }
  void Add(const void* data, size_t length) { EVP_DigestUpdate(context_.get(), data, length); }
  Digest Finish() {
    Digest digest;
    EVP_DigestFinal_ex(context_.get(), digest.data(), nullptr);
    return digest;
  }

 private:
  struct Free {
    void operator()(EVP_MD_CTX* context) const { EVP_MD_CTX_free(context); }
  };
  std::unique_ptr<EVP_MD_CTX, Free> context_{EVP_MD_CTX_new()};
};

// None when the file can't be read to its end.
inline std::optional<Digest> DigestOf(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  DigestMaker digest;
  std::vector<char> piece(1 << 16);
  while (file.read(piece.data(), static_cast<std::streamsize>(piece.size())), file.gcount() > 0)
    digest.Add(piece.data(), static_cast<size_t>(file.gcount()));
  if (!file.eof() || file.bad()) return {};
  return digest.Finish();
}
