#include "mac/signing/trailer.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <memory>

#include "mac/machine/files.h"

namespace mac::signing {
namespace {

constexpr std::string_view kMark = "MACSIGN1";
constexpr size_t kSignatureSize = 64;
constexpr size_t kFixedSize = 4 + kSignatureSize + kMark.size();  // what follows the payload

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using Context = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;
using Reader = EVP_PKEY* (*)(BIO*, EVP_PKEY**, pem_password_cb*, void*);

Key KeyOf(const std::string& pem, Reader read) {
  std::unique_ptr<BIO, decltype(&BIO_free)> text(BIO_new_mem_buf(pem.data(), int(pem.size())),
                                                 BIO_free);
  return Key(text ? read(text.get(), nullptr, nullptr, nullptr) : nullptr, EVP_PKEY_free);
}

const unsigned char* Bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

struct Parts {
  std::string_view content, payload, signature;
};

std::optional<Parts> Split(std::string_view file) {
  if (file.size() < kFixedSize || file.substr(file.size() - kMark.size()) != kMark) return {};
  std::string_view fixed = file.substr(file.size() - kFixedSize);
  uint32_t length = 0;
  for (int i = 3; i >= 0; --i) length = length << 8 | uint8_t(fixed[i]);
  if (length > file.size() - kFixedSize) return {};
  size_t end = file.size() - kFixedSize - length;
  return Parts{file.substr(0, end), file.substr(end, length), fixed.substr(4, kSignatureSize)};
}

// Empty: the key cannot be used.
std::string Trailer(std::string_view content, const std::string& payload,
                    const std::string& privateKey) {
  Key key = KeyOf(privateKey, PEM_read_bio_PrivateKey);
  Context context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  std::string message = Digest(content) + payload;
  std::string signature(kSignatureSize, '\0');
  size_t size = signature.size();
  if (!key || !context ||
      EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, key.get()) != 1 ||
      EVP_DigestSign(context.get(), reinterpret_cast<unsigned char*>(signature.data()), &size,
                     Bytes(message), message.size()) != 1 ||
      size != kSignatureSize) {
    return {};
  }
  std::string length;
  for (int i = 0; i < 4; ++i) length += char(payload.size() >> (8 * i));
  return payload + length + signature + std::string(kMark);
}

}  // namespace

std::string Digest(std::string_view content) {
  std::string digest(32, '\0');
  EVP_Digest(content.data(), content.size(), reinterpret_cast<unsigned char*>(digest.data()),
             nullptr, EVP_sha256(), nullptr);
  return digest;
}

std::string_view Unsigned(std::string_view file) {
  std::optional<Parts> parts = Split(file);
  return parts ? parts->content : file;
}

std::optional<std::string> SignedPayload(std::string_view file, const std::string& publicKey) {
  std::optional<Parts> parts = Split(file);
  if (!parts) return {};
  Key key = KeyOf(publicKey, PEM_read_bio_PUBKEY);
  Context context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  std::string message = Digest(parts->content) + std::string(parts->payload);
  if (!key || !context ||
      EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) != 1 ||
      EVP_DigestVerify(context.get(), Bytes(parts->signature), kSignatureSize, Bytes(message),
                       message.size()) != 1) {
    return {};
  }
  return std::string(parts->payload);
}

bool SignFile(const std::string& link, const std::string& payload, const std::string& privateKey) {
  std::error_code missing;
  std::string path = std::filesystem::canonical(link, missing);
  std::optional<std::string> file = machine::ReadFile(path);
  struct stat status;
  if (!file || stat(path.c_str(), &status) != 0) return false;
  std::string_view content = Unsigned(*file);
  std::string trailer = Trailer(content, payload, privateKey);
  if (trailer.empty()) return false;

  std::string beside = path + ".signing";
  std::ofstream out(beside, std::ios::binary);
  out << content << trailer;
  out.close();
  if (out && chmod(beside.c_str(), status.st_mode & 07777) == 0 &&
      rename(beside.c_str(), path.c_str()) == 0) {
    return true;
  }
  unlink(beside.c_str());
  return false;
}

}  // namespace mac::signing
