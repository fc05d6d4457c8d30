/*
 * Stores a configuration as signature, nonce, tag and AES-256-GCM data, in this order, which makes
 * the file kSignature + 28 bytes longer than its data. The writer completes everything in memory
 * before it opens the file; the reader checks the signature first and the tag last.
 */
#include "mac/host.h"
#include "outside/filecrypt/formats.h"

namespace {

constexpr size_t kNonce = 12, kTag = 16, kHeader = kSignature + kNonce + kTag;

}  // namespace

void WriteConfigurationFile(const Path& path, const unsigned char* data, size_t length,
                            const unsigned char* key) {
  Bytes content = Signature();
  content.resize(kHeader + length);
  unsigned char *const nonce = &content[kSignature], *const tag = nonce + kNonce;
  Cipher::Check(mac::SecRandomCopyBytes(nonce, kNonce) == 0);

  Cipher cipher(EVP_aes_256_gcm(), Cipher::kEncrypt, key, nonce);
  // Authenticated but not encrypted. The reader must feed in the same bytes, also before the data,
  // or the tag won't match.
  cipher.Run(content.data(), kSignature, nullptr);
  cipher.Run(data, length, content.data() + kHeader);
  Cipher::Check(cipher.Finish() &&
                EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_AEAD_GET_TAG, kTag, tag));

  OutputFile file(path);
  file.Write(content.data(), content.size());
  file.Finish();
}

void ReadConfigurationFile(Bytes& out, const Path& path, const unsigned char* key) {
  InputFile file(path);
  Bytes header(kHeader);
  file.Read(header.data(), header.size());
  if (!std::equal(header.begin(), header.begin() + kSignature, Signature().begin()))
    throw Failure(kNotOurs, "No configuration file");
  unsigned char *const nonce = &header[kSignature], *const tag = nonce + kNonce;

  Cipher cipher(EVP_aes_256_gcm(), Cipher::kDecrypt, key, nonce);
  cipher.Run(header.data(), kSignature, nullptr);
  out.resize(file.size() - kHeader);
  file.Read(out.data(), out.size());
  // Decrypts in place, before the tag is checked: if this function throws, `out` may hold unproven
  // text that the caller must discard.
  cipher.Run(out.data(), out.size(), out.data());
  Cipher::Check(EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_AEAD_SET_TAG, kTag, tag));
  if (!cipher.Finish()) throw Failure(kNotOurs, "Changed data, or another key");
}
