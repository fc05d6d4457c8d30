/*
 * Opens, examines, renames and makes entries relative to folders that are already open, so a path
 * that changes meanwhile doesn't lead elsewhere. Among the originals each name is first opened
 * without following links; if it is one, its target is walked in the same way, and the result is
 * kept only if the link passes the ownership check. Among the copies a link is never followed by
 * name. Failures are told through errno, which is why several steps save and restore it.
 */
#include "Dev/App/BR/BACKUPFEAT/Engine/trees.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <cstdio>
#include <optional>

#include "Dev/App/BR/BACKUPFEAT/Engine/places.h"
#include "Dev/App/BR/BRC/file_change.h"
#include "mac/disks.h"
#include "mac/files.h"

namespace fs = ghc::filesystem;

namespace {

constexpr int kMostLinks = 32;
// Without waiting for the other end of a pipe.
constexpr int kToRead = O_RDONLY | O_NONBLOCK | O_CLOEXEC;

struct Link {
  uid_t owner;
  std::string target;
};

// A link that is replaced between the two looks differs in at least one of these, so an owner is
// never paired with the target of another link.
bool IsSame(const struct stat& one, const struct stat& other) {
  return one.st_ino == other.st_ino && one.st_uid == other.st_uid &&
         one.st_ctim.tv_sec == other.st_ctim.tv_sec && one.st_ctim.tv_nsec == other.st_ctim.tv_nsec;
}

// None: it is no link, or another one by now.
std::optional<Link> ReadLink(int folder, const char* name) {
  struct stat before, after;
  char target[PATH_MAX];
  if (fstatat(folder, name, &before, AT_SYMLINK_NOFOLLOW) != 0) return {};
  const ssize_t length = readlinkat(folder, name, target, sizeof target);
  if (length < 0 || fstatat(folder, name, &after, AT_SYMLINK_NOFOLLOW) != 0) return {};
  if (!IsSame(before, after)) return {};
  return Link{before.st_uid, std::string(target, static_cast<size_t>(length))};
}

// Whether whoever has put the link there could as well have put there what it leads to.
bool IsHarmless(const Link& link, int folder, const Descriptor& found) {
  mac::StatFs volume, other;
  struct stat state;
  if (!mac::fstatfs(folder, volume)) return false;
  // Owners prove nothing on such a volume, so the link has to stay on it instead.
  if (volume.ignoresOwnership) {
    return mac::fstatfs(found.number(), other) && other.f_mntonname == volume.f_mntonname;
  }
  if (link.owner == geteuid() || link.owner == 0) return true;
  return fstat(found.number(), &state) == 0 && state.st_uid == link.owner;
}

// A way through folders, step by step. Links that are followed lead on it again.
class Way {
 public:
  // For "/a/b/c" this steps through "a" and "b" with search rights alone, and opens "c" with
  // `flags`. A path that ends in a slash, or is just "/", has no last name, so "." is opened in
  // the folder reached.
  Descriptor Open(int start, const fs::path& path, int flags) {
    constexpr int kToGoOn = mac::O_SEARCH | O_CLOEXEC;
    Descriptor folder(openat(start, path.is_absolute() ? "/" : ".", kToGoOn));
    for (const fs::path& name : path.parent_path().relative_path()) {
      if (!folder) return folder;
      folder = Step(folder.number(), name, kToGoOn);
    }
    if (!folder) return folder;
    return Step(folder.number(), path.has_filename() ? path.filename() : ".", flags);
  }

  Descriptor Step(int folder, const fs::path& name, int flags) {
    Descriptor found(openat(folder, name.c_str(), flags | O_NOFOLLOW));
    if (found) return found;
    const int error = errno;
    const std::optional<Link> link = ReadLink(folder, name.c_str());
    // The first open fails with different errors for a link, depending on the flags. Callers get
    // ELOOP for it, and the first error for anything else.
    errno = link ? ELOOP : error;
    // The count holds for the whole way, nested links included: two links that lead to each other
    // end at the 33rd step through one.
    if (!link || ++links_ > kMostLinks) return found;
    found = Open(folder, link->target, flags);
    if (!found || IsHarmless(*link, folder, found)) return found;
    errno = ELOOP;
    return Descriptor();
  }

 private:
  int links_ = 0;
};

}  // namespace

Folder OpenFolder(Tree tree, const fs::path& folder) {
  if (folder.empty()) {
    errno = ENOENT;
    return Folder(Descriptor());
  }
  if (tree == Tree::kOriginals) {
    return Folder(Way().Open(AT_FDCWD, folder, kToRead | O_DIRECTORY));
  }
  const fs::path volume = VolumeRoot(folder);
  const Folder mounted(volume);
  return mounted ? mounted.Below(folder.lexically_relative(volume)) : Folder(Descriptor());
}

Descriptor OpenFile(Tree tree, const Folder& folder, const std::string& name) {
  if (tree == Tree::kOriginals) return Way().Step(folder.descriptor(), name, kToRead);
  return Descriptor(openat(folder.descriptor(), name.c_str(), kToRead | O_NOFOLLOW));
}

bool StateOf(Tree tree, const Folder& folder, const std::string& name, struct stat& state) {
  const int place = folder.descriptor();
  if (fstatat(place, name.c_str(), &state, AT_SYMLINK_NOFOLLOW) != 0) return false;
  if (tree == Tree::kCopies || !S_ISLNK(state.st_mode)) return true;
  struct stat followed;
  // Followed unchecked just to learn its kind. The state that is handed out comes from the file
  // that OpenFile has opened, after its check of the link.
  if (fstatat(place, name.c_str(), &followed, 0) != 0) return false;
  if (!S_ISREG(followed.st_mode)) return true;  // a socket, say, can't be opened
  const Descriptor file = OpenFile(tree, folder, name);
  if (!file || fstat(file.number(), &followed) != 0) return false;
  if (S_ISREG(followed.st_mode)) state = followed;
  return true;
}

bool RenameToFree(const Folder& folder, const std::string& from, const std::string& to) {
  const int place = folder.descriptor();
  if (mac::renameatx_np(place, from, place, to, mac::RENAME_EXCL) == 0) return true;
  // Some file systems can't rename exclusively; there the name is looked up first.
  if (errno != ENOTSUP) return false;
  struct stat state;
  if (!StateOf(Tree::kCopies, folder, to, state)) {
    return renameat(place, from.c_str(), place, to.c_str()) == 0;
  }
  errno = EEXIST;
  return false;
}

bool RenameOver(Tree tree, const Folder& folder, const std::string& from, const std::string& to) {
  struct stat old, file;
  if (!StateOf(tree, folder, from, file)) return false;
  // A copy of 12:05 moves aside for a file of 12:00; one of the same time or older is replaced.
  const bool stays = tree == Tree::kCopies && StateOf(tree, folder, to, old) &&
                     (!S_ISREG(old.st_mode) || TimeOf(old.st_mtim) > TimeOf(file.st_mtim));
  if (stays && !MoveAside(folder, to)) return false;
  const int place = folder.descriptor();
  return renameat(place, from.c_str(), place, to.c_str()) == 0;
}

bool MoveAside(const Folder& folder, const std::string& name) {
  for (int number = 1;; ++number) {
    if (RenameToFree(folder, name, name + " " + std::to_string(number))) return true;
    // Only a taken name leads to the next number: with "a 1" there, "a" becomes "a 2". Any other
    // error would come back for each number.
    if (errno != EEXIST) return false;
  }
}

Folder MakeFolder(Tree tree, const Folder& above, const std::string& name, mode_t rights) {
  Folder folder = above.Inner(name);
  if (folder) return folder;
  const int error = errno;
  struct stat state;
  // Looked at as a copy in both trees, so a link is seen as itself. What is there but can't be
  // opened is reported with the error of that first attempt.
  if (StateOf(Tree::kCopies, above, name, state)) {
    errno = error;
    const bool isInTheWay = tree == Tree::kCopies && !S_ISDIR(state.st_mode);
    if (!isInTheWay || !MoveAside(above, name)) return folder;
  }
  // Another thread may have made it since, which is as good. If something else took the name,
  // opening it fails.
  const bool isMade = mkdirat(above.descriptor(), name.c_str(), rights) == 0 || errno == EEXIST;
  return isMade ? above.Inner(name) : std::move(folder);
}
