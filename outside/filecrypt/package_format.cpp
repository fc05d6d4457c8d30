#include <algorithm>
#include <array>

#include "Dev/Foun/byte_view.h"
#include "outside/filecrypt/formats.h"

namespace {

constexpr size_t kHeader = 32, kPiece = 1 << 18;

}  // namespace

void WritePackageFile(const Path& path, const unsigned char* data, size_t length,
                      const unsigned char* key) {
  Bytes header = Signature();
  header.resize(kHeader);
  PutLittle(header, kSignature, length, 8);

  OutputFile file(path);
  Cipher cipher(EVP_aes_256_ecb(), Cipher::kEncrypt, key);
  cipher.Run(header.data(), header.size(), header.data());
  file.Write(header.data(), header.size());

  const size_t whole = length / kBlock * kBlock;
  Bytes piece(std::min(whole, kPiece));
  for (size_t done = 0; done < whole; done += piece.size()) {
    piece.resize(std::min(piece.size(), whole - done));
    cipher.Run(data + done, piece.size(), piece.data());
    file.Write(piece.data(), piece.size());
  }
  if (whole < length) {
    std::array<unsigned char, kBlock> last{};
    std::copy(data + whole, data + length, last.begin());
    cipher.Run(last.data(), last.size(), last.data());
    file.Write(last.data(), last.size());
  }
  file.Finish();
}

PackageFile::PackageFile(const Path& path, const unsigned char* key)
    : file_(path), cipher_(EVP_aes_256_ecb(), Cipher::kDecrypt, key) {
  Bytes header(kHeader);
  file_.Read(header.data(), header.size());
  cipher_.Run(header.data(), header.size(), header.data());

  const Bytes signature = Signature();
  const ByteView fields(header);
  left_ = fields.Little64(kSignature);
  const uint64_t most = (file_.size() - kHeader) / kBlock * kBlock;
  if (!std::equal(signature.begin(), signature.end(), header.begin()) ||
      fields.Little64(kSignature + 8) != 0 || left_ > most) {
    throw Failure(kNotOurs, "No encrypted file, not whole, or another key");
  }
}

size_t PackageFile::Read(Bytes& room) {
  const size_t length = std::min<uint64_t>(left_, room.size());
  file_.Read(room.data(), WholeBlocks(length));
  cipher_.Run(room.data(), WholeBlocks(length), room.data());
  left_ -= length;
  return length;
}
