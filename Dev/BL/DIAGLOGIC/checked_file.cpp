#include "Dev/BL/DIAGLOGIC/checked_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <mutex>

#include "mac/disks.h"

namespace {

using Chunk = std::array<unsigned char, 4096>;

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

void Draw(Chunk& chunk) {
  const std::lock_guard lock(drawing);
  for (size_t at = 0; at < chunk.size(); at += 8) {
    const uint64_t word = _GenerateRandXorNumber();
    for (size_t byte = 0; byte < 8; ++byte) {
      chunk[at + byte] = static_cast<unsigned char>(word >> 8 * byte);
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

// `use` gets a chunk, its length and its place, until one fails.
template <class Use>
bool InChunks(uint64_t offset, uint64_t length, Use use) {
  Chunk chunk;
  for (const uint64_t end = offset + length; offset < end; offset += chunk.size()) {
    if (!use(chunk, std::min<uint64_t>(chunk.size(), end - offset), offset)) return false;
  }
  return true;
}

}  // namespace

CheckedFile::CheckedFile(const std::string& path) : file_(open(path.c_str(), O_RDWR | O_CLOEXEC)) {}

CheckedFile::~CheckedFile() {
  if (file_ >= 0) close(file_);
}

bool CheckedFile::Fill(uint64_t offset, uint64_t length, DigestMaker& digest) {
  return InChunks(offset, length, [&](Chunk& chunk, size_t size, uint64_t at) {
    Draw(chunk);
    digest.Add(chunk.data(), size);
    return MoveAll(pwrite, file_, chunk.data(), size, at);
  });
}

bool CheckedFile::Read(uint64_t offset, uint64_t length, DigestMaker& digest) {
  return InChunks(offset, length, [&](Chunk& chunk, size_t size, uint64_t at) {
    if (!MoveAll(pread, file_, chunk.data(), size, at)) return false;
    digest.Add(chunk.data(), size);
    return true;
  });
}

bool CheckedFile::WriteOut() { return mac::DropCache(file_) == 0; }
