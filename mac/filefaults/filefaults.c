#define _GNU_SOURCE
#include "filefaults.h"

#include <dirent.h>
#include <dlfcn.h>
#include <errno.h>
#include <fcntl.h>
#include <limits.h>
#include <signal.h>
#include <stdarg.h>
#include <stdatomic.h>
#include <stdbool.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/file.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <sys/uio.h>
#include <unistd.h>

enum Kind { kNone, kOpen, kList, kRead, kWrite, kClose, kRename, kRemove, kMkdir, kLock };
static const char* const kKinds[] = {"",      "open",   "list",   "read",  "write",
                                     "close", "rename", "remove", "mkdir", "lock"};

static struct {
  enum Kind kind;
  atomic_long calls;  // until it strikes
  int error;          // 0: the process ends
  char prefix[PATH_MAX];
} fault;

// The path as the kernel finds it, links resolved but for its last name, which may not exist yet.
static void Resolve(int folder, const char* path, char* resolved) {
  char whole[2 * PATH_MAX] = "", place[32];
  if (path[0] != '/') {
    if (folder == AT_FDCWD) {
      strcpy(place, "/proc/self/cwd");
    } else {
      snprintf(place, sizeof place, "/proc/self/fd/%d", folder);
    }
    const ssize_t length = readlink(place, whole, PATH_MAX - 1);
    if (length >= 0) strcpy(whole + length, "/");
  }
  strncat(whole, path, PATH_MAX - 1);
  for (size_t end = strlen(whole); end > 1 && whole[end - 1] == '/'; --end) whole[end - 1] = 0;

  char* name = strrchr(whole, '/');
  *name++ = 0;
  if (!realpath(*whole ? whole : "/", resolved)) strcpy(resolved, "?");  // the call fails anyway
  const size_t length = strlen(resolved);
  snprintf(resolved + length, PATH_MAX - length, "%s%s", length > 1 ? "/" : "", name);
}

static bool IsBelow(const char* path) {
  const size_t length = strlen(fault.prefix);
  return strncmp(path, fault.prefix, length) == 0 && (path[length] == 0 || path[length] == '/');
}

static bool FileIsBelow(int file) {
  char place[32], path[PATH_MAX] = "";
  snprintf(place, sizeof place, "/proc/self/fd/%d", file);
  return readlink(place, path, sizeof path - 1) > 0 && IsBelow(path);
}

static bool PathIsBelow(int folder, const char* path) {
  char resolved[PATH_MAX];
  Resolve(folder, path, resolved);
  return IsBelow(resolved);
}

// True with the error: the call fails.
static bool Strikes(void) {
  if (atomic_fetch_sub(&fault.calls, 1) != 1) return false;
  if (fault.error == 0) kill(getpid(), SIGKILL);
  errno = fault.error;
  return true;
}

// Whether a call of this kind fails, if it is one `below` the prefix. Looking doesn't change errno.
#define FAILS(which, below) (fault.kind == (which) && KeepingError(errno, below) && Strikes())
static bool KeepingError(int before, bool below) {
  errno = before;
  return below;
}

void SetFileFault(const char* text) {
  fault.kind = kNone;
  char kind[16], what[16], prefix[PATH_MAX];
  long calls;
  if (!text) return;
  if (sscanf(text, "%15[^:]:%ld:%15[^:]:%4095[^\n]", kind, &calls, what, prefix) != 4) abort();
  Resolve(AT_FDCWD, prefix, fault.prefix);
  fault.calls = calls;
  fault.error = strcmp(what, "kill") == 0 ? 0 : atoi(what);
  for (enum Kind each = kOpen; each <= kLock; ++each) {
    if (strcmp(kind, kKinds[each]) == 0) fault.kind = each;
  }
  if (fault.kind == kNone) abort();
}

__attribute__((constructor)) static void Begin(void) {
  const char* text = getenv("MAC_FILE_FAULT");
  if (!text) return;
  SetFileFault(text);
  unsetenv("MAC_FILE_FAULT");
}

// ---- The calls ----

#define NEXT(name) ((__typeof__(&name))Next(&next_##name, #name))
static void* Next(void** known, const char* name) {
  if (!*known) *known = dlsym(RTLD_NEXT, name);
  return *known;
}

// Stands in front of the C library's function. On this machine, those for large files are the same.
#define CALL(kind, below, failure, result, name, parameters, arguments) \
  static void* next_##name;                                             \
  result name parameters {                                              \
    if (FAILS(kind, below)) return failure;                             \
    return NEXT(name) arguments;                                        \
  }
#define FILE_CALL(kind, result, name, parameters, arguments) \
  CALL(kind, FileIsBelow(file), -1, result, name, parameters, arguments)
#define PATH_CALL(kind, name, parameters, arguments) \
  CALL(kind, PathIsBelow(AT_FDCWD, path), -1, int, name, parameters, arguments)

// Whoever makes a file passes its mode, too.
#define OPENS(name, below, arguments, ...)                  \
  static void* next_##name;                                 \
  int name(__VA_ARGS__, int flags, ...) {                   \
    va_list more;                                           \
    va_start(more, flags);                                  \
    const mode_t mode = va_arg(more, mode_t);               \
    va_end(more);                                           \
    return FAILS(kOpen, below) ? -1 : NEXT(name) arguments; \
  }
OPENS(open, PathIsBelow(AT_FDCWD, path), (path, flags, mode), const char* path)
OPENS(open64, PathIsBelow(AT_FDCWD, path), (path, flags, mode), const char* path)
OPENS(openat, PathIsBelow(folder, path), (folder, path, flags, mode), int folder, const char* path)
OPENS(openat64, PathIsBelow(folder, path), (folder, path, flags, mode), int folder,
      const char* path)
#define OPENS_STREAM(type, name, parameters, arguments) \
  CALL(kOpen, PathIsBelow(AT_FDCWD, path), NULL, type*, name, parameters, arguments)
OPENS_STREAM(FILE, fopen, (const char* path, const char* mode), (path, mode))
OPENS_STREAM(FILE, fopen64, (const char* path, const char* mode), (path, mode))
OPENS_STREAM(DIR, opendir, (const char* path), (path))

CALL(kList, FileIsBelow(dirfd(folder)), NULL, struct dirent*, readdir, (DIR * folder), (folder))
CALL(kList, FileIsBelow(dirfd(folder)), NULL, struct dirent64*, readdir64, (DIR * folder), (folder))

FILE_CALL(kRead, ssize_t, read, (int file, void* to, size_t size), (file, to, size))
FILE_CALL(kRead, ssize_t, readv, (int file, const struct iovec* to, int count), (file, to, count))
FILE_CALL(kRead, ssize_t, pread, (int file, void* to, size_t size, off_t at), (file, to, size, at))
FILE_CALL(kRead, ssize_t, pread64, (int file, void* to, size_t size, off64_t at),
          (file, to, size, at))
CALL(kRead, FileIsBelow(fileno(stream)), 0, size_t, fread,
     (void* to, size_t size, size_t count, FILE* stream), (to, size, count, stream))

FILE_CALL(kWrite, ssize_t, write, (int file, const void* from, size_t size), (file, from, size))
FILE_CALL(kWrite, ssize_t, writev, (int file, const struct iovec* from, int count),
          (file, from, count))
FILE_CALL(kWrite, ssize_t, pwrite, (int file, const void* from, size_t size, off_t at),
          (file, from, size, at))
FILE_CALL(kWrite, ssize_t, pwrite64, (int file, const void* from, size_t size, off64_t at),
          (file, from, size, at))
FILE_CALL(kWrite, ssize_t, sendfile, (int file, int from, off_t* at, size_t size),
          (file, from, at, size))
CALL(kWrite, FileIsBelow(file), -1, ssize_t, copy_file_range,
     (int from, off64_t* fromAt, int file, off64_t* at, size_t size, unsigned flags),
     (from, fromAt, file, at, size, flags))
FILE_CALL(kWrite, int, ftruncate, (int file, off_t size), (file, size))
FILE_CALL(kWrite, int, ftruncate64, (int file, off64_t size), (file, size))
FILE_CALL(kWrite, int, fsync, (int file), (file))
FILE_CALL(kWrite, int, fdatasync, (int file), (file))
FILE_CALL(kWrite, int, syncfs, (int file), (file))
FILE_CALL(kWrite, int, fchmod, (int file, mode_t mode), (file, mode))
FILE_CALL(kWrite, int, futimens, (int file, const struct timespec times[2]), (file, times))
CALL(kWrite, PathIsBelow(folder, path), -1, int, utimensat,
     (int folder, const char* path, const struct timespec times[2], int flags),
     (folder, path, times, flags))
CALL(kWrite, PathIsBelow(folder, path), -1, int, fchmodat,
     (int folder, const char* path, mode_t mode, int flags), (folder, path, mode, flags))
PATH_CALL(kWrite, chmod, (const char* path, mode_t mode), (path, mode))
PATH_CALL(kWrite, truncate, (const char* path, off_t size), (path, size))
CALL(kWrite, FileIsBelow(fileno(stream)), 0, size_t, fwrite,
     (const void* from, size_t size, size_t count, FILE* stream), (from, size, count, stream))
CALL(kWrite, stream&& FileIsBelow(fileno(stream)), EOF, int, fflush, (FILE * stream), (stream))

PATH_CALL(kRemove, remove, (const char* path), (path))
PATH_CALL(kRemove, unlink, (const char* path), (path))
PATH_CALL(kRemove, rmdir, (const char* path), (path))
CALL(kRemove, PathIsBelow(folder, path), -1, int, unlinkat,
     (int folder, const char* path, int flags), (folder, path, flags))

PATH_CALL(kMkdir, mkdir, (const char* path, mode_t mode), (path, mode))
CALL(kMkdir, PathIsBelow(folder, path), -1, int, mkdirat,
     (int folder, const char* path, mode_t mode), (folder, path, mode))
PATH_CALL(kMkdir, symlink, (const char* to, const char* path), (to, path))
CALL(kMkdir, PathIsBelow(folder, path), -1, int, symlinkat,
     (const char* to, int folder, const char* path), (to, folder, path))
PATH_CALL(kMkdir, link, (const char* from, const char* path), (from, path))

FILE_CALL(kLock, int, flock, (int file, int how), (file, how))

CALL(kRename, PathIsBelow(AT_FDCWD, from) || PathIsBelow(AT_FDCWD, to), -1, int, rename,
     (const char* from, const char* to), (from, to))
CALL(kRename, PathIsBelow(fromFolder, from) || PathIsBelow(toFolder, to), -1, int, renameat,
     (int fromFolder, const char* from, int toFolder, const char* to),
     (fromFolder, from, toFolder, to))
CALL(kRename, PathIsBelow(fromFolder, from) || PathIsBelow(toFolder, to), -1, int, renameat2,
     (int fromFolder, const char* from, int toFolder, const char* to, unsigned flags),
     (fromFolder, from, toFolder, to, flags))

// A file is closed even when that fails.
#define CLOSES(name, parameter, argument, file)          \
  static void* next_##name;                              \
  int name(parameter) {                                  \
    const bool fails = FAILS(kClose, FileIsBelow(file)); \
    const int result = NEXT(name)(argument);             \
    if (fails) errno = fault.error;                      \
    return fails ? -1 : result;                          \
  }
CLOSES(close, int file, file, file)
CLOSES(fclose, FILE* stream, stream, fileno(stream))
