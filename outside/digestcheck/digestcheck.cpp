#include "outside/include/digestcheck.h"

#include <openssl/evp.h>

#include <array>
#include <cstring>
#include <fstream>
#include <memory>
#include <optional>
#include <vector>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/host.h"

namespace {

using Digest = std::array<unsigned char, 32>;

// None when the file can't be read as a whole.
std::optional<Digest> DigestOf(const ghc::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> sum(EVP_MD_CTX_new(),
                                                                    EVP_MD_CTX_free);
  bool good = file && sum && EVP_DigestInit_ex(sum.get(), EVP_sha256(), nullptr);
  std::vector<char> piece(1 << 16);
  while (good && file) {
    file.read(piece.data(), static_cast<std::streamsize>(piece.size()));
    good = !file.bad() &&
           EVP_DigestUpdate(sum.get(), piece.data(), static_cast<size_t>(file.gcount()));
  }
  Digest digest;
  if (!good || !EVP_DigestFinal_ex(sum.get(), digest.data(), nullptr)) return {};
  return digest;
}

}  // namespace

extern "C" EXPORTED bool ValidateHash(const wchar_t* path, const unsigned char* digest,
                                      unsigned long length) {
  return AtBoundary(L"DIGESTCHECK", __func__, false, [&] {
    if (path == nullptr || digest == nullptr || length != Digest().size()) return false;
    const auto found = DigestOf(OSAL::SystemUtilsImplMac::MakeNativePath(path));
    return found && std::memcmp(found->data(), digest, length) == 0;
  });
}
