// File calls that macOS has and other systems call by other names. All others are the host's own.

#pragma once

#include <fcntl.h>

#include <cstddef>
#include <functional>
#include <string>

namespace mac {

// Copies what one open file holds to another one, both from where they stand. Tells `copied` the
// length of each piece, at most 1 MiB; false from it ends the copy with ECANCELED. 0, or -1: errno.
int fcopyfile(int from, int to, const std::function<bool(std::size_t)>& copied);

// Opens a folder to reach what lies in it. Unlike a list of its files, that takes no right to read.
inline constexpr int O_SEARCH = O_PATH | O_DIRECTORY;

inline constexpr unsigned RENAME_EXCL = 4;  // EEXIST where something is in the way already
// 0, or -1: errno; ENOTSUP on a file system that can't do that.
int renamex_np(const std::string& from, const std::string& to, unsigned flags);
// The same for names in open folders.
int renameatx_np(int fromFolder, const std::string& from, int toFolder, const std::string& to,
                 unsigned flags);

}  // namespace mac
