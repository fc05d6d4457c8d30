#include "Dev/BL/DIAGLOGIC/checked_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <mutex>

#include "mac/disks.h"

namespace {

// The data is drawn chunk by chunk, the last one of a block as a whole, too. Larger pieces travel:
// small ones cost several times as much.
constexpr size_t kChunk = 4096, kPiece = 64 * kChunk;

// One sequence of numbers for all checks of the process, so that each writes data of its own.
std::mutex drawing;
uint64_t ui64Var1 = 0x243F6A8885A308D3, ui64Var2 = 0x13198A2E03707344;
uint64_t ui64Var3 = 0xA4093822299F31D0, ui64Var4 = 0x082EFA98EC4E6C89;

uint64_t _GenerateRandXorNumber() {
  const uint64_t t = ui64Var1 ^ ui64Var1 << 32;
  ui64Var1 = ui64Var2;
  ui64Var2 = ui64Var3;
  ui64Var3 = ui64Var4;
  return ui64Var4 ^= ui64Var4 >> 19 ^ t ^ t >> 16;
}

void Draw(unsigned char* data, size_t length) {
  const std::lock_guard lock(drawing);
  const size_t chunks = (length + kChunk - 1) / kChunk;
  for (size_t at = 0; at < chunks * kChunk; at += 8) {
    const uint64_t word = _GenerateRandXorNumber();
    for (size_t byte = 0; byte < 8; ++byte) {
      data[at + byte] = static_cast<unsigned char>(word >> 8 * byte);
    }
  }
}

// Moves the whole length, by `pread` or `pwrite`. False at the file's end, too.
template <class Move, class Data>
bool MoveAll(Move move, int file, Data* data, size_t length, uint64_t offset) {
  while (length != 0) {
    const ssize_t moved = move(file, data, length, static_cast<off_t>(offset));
    if (moved < 0 && errno == EINTR) continue;
    if (moved <= 0) return false;
    data += moved, length -= moved, offset += moved;
  }
  return true;
}

// -1 for a link, of either kind: the folder may be anybody's, and the link lead to somebody's file.
int OpenOnly(const std::string& path) {
  const int file = open(path.c_str(), O_RDWR | O_NOFOLLOW | O_CLOEXEC);
  struct stat about;
  if (file < 0 || (fstat(file, &about) == 0 && about.st_nlink == 1)) return file;
  close(file);
  return -1;
}

// `use` gets the length of a piece and its place, until one fails.
template <class Use>
bool InPieces(uint64_t offset, uint64_t length, Use use) {
  for (const uint64_t end = offset + length; offset < end; offset += kPiece) {
    if (!use(std::min<uint64_t>(kPiece, end - offset), offset)) return false;
  }
  return true;
}

}  // namespace

CheckedFile::CheckedFile(const std::string& path) : file_(OpenOnly(path)), piece_(kPiece) {}

CheckedFile::~CheckedFile() {
  if (file_ >= 0) close(file_);
}

bool CheckedFile::Fill(uint64_t offset, uint64_t length, DigestMaker& digest) {
  return InPieces(offset, length, [&](size_t size, uint64_t at) {
    Draw(piece_.data(), size);
    digest.Add(piece_.data(), size);
    return MoveAll(pwrite, file_, piece_.data(), size, at);
  });
}

bool CheckedFile::Read(uint64_t offset, uint64_t length, DigestMaker& digest) {
  return InPieces(offset, length, [&](size_t size, uint64_t at) {
    if (!MoveAll(pread, file_, piece_.data(), size, at)) return false;
    digest.Add(piece_.data(), size);
    return true;
  });
}

bool CheckedFile::WriteOut() { return mac::DropCache(file_) == 0; }
