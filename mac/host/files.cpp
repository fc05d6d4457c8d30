/*
 * Copies one open file's content to another and renames files, through Linux kernel calls. The
 * copy goes piece by piece from the descriptors' own offsets: copy_file_range keeps the data
 * inside the kernel, and once it refuses, read and write carry on from where the offsets stand.
 * After each piece the caller's function decides whether to go on. Failures come back as -1 with
 * errno set.
 */
#include "mac/files.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <vector>

namespace mac {
namespace {

constexpr std::size_t kPiece = 1 << 20;

// By way of this process, for files between which the kernel copies nothing.
ssize_t CopyPiece(int from, int to, std::vector<char>& buffer) {
  buffer.resize(kPiece);
  const ssize_t length = read(from, buffer.data(), buffer.size());
  for (ssize_t written = 0; written < length;) {
    const ssize_t part = write(to, buffer.data() + written, static_cast<size_t>(length - written));
    // Retried here, not by the caller: a new call would read the next piece and lose the unwritten
    // rest of this one.
    if (part < 0 && errno == EINTR) continue;
    if (part < 0) return -1;
    written += part;
  }
  return length;
}

}  // namespace

int fcopyfile(int from, int to, const std::function<bool(std::size_t)>& copied) {
  std::vector<char> buffer;
  bool byKernel = true;
  for (bool begun = false;; begun = true) {
    ssize_t length = byKernel ? copy_file_range(from, nullptr, to, nullptr, kPiece, 0) : -1;
    // Some file systems refuse, others say that the file is at its end.
    const bool refused = length < 0 && (errno == EXDEV || errno == EINVAL || errno == ENOSYS ||
                                        errno == EOPNOTSUPP || errno == EBADF);
    // A zero on the first pass isn't believed until read gives zero as well; after a copied piece
    // it means the end.
    if (!byKernel || refused || (length == 0 && !begun)) {
      byKernel = false;
      length = CopyPiece(from, to, buffer);
    }
    if (length < 0 && errno == EINTR) continue;
    if (length <= 0) return static_cast<int>(length);
    if (!copied(static_cast<std::size_t>(length))) {
      errno = ECANCELED;
      return -1;
    }
  }
}

int renamex_np(const std::string& from, const std::string& to, unsigned flags) {
  return renameatx_np(AT_FDCWD, from, AT_FDCWD, to, flags);
}

int renameatx_np(int fromFolder, const std::string& from, int toFolder, const std::string& to,
                 unsigned flags) {
  const unsigned exclusive = flags & RENAME_EXCL ? RENAME_NOREPLACE : 0;
  const int result = renameat2(fromFolder, from.c_str(), toFolder, to.c_str(), exclusive);
  // Tells a file system without exclusive renames from a target that exists, which stays EEXIST.
  if (result != 0 && exclusive && (errno == EINVAL || errno == ENOSYS)) errno = ENOTSUP;
  return result;
}

}  // namespace mac
