// Files that are whole at any moment, whoever reads them and whenever the power fails.

#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "Dev/Foun/descriptor.h"
#include "Dev/Foun/filesystem.h"

// Writes the new content beside the old file, makes sure that it has reached the disk, and puts it
// in the old one's place. False: the old file stays as it was. The mode of an old file is kept; a
// new one gets `mode`. Links are followed, so a link stays one.
bool ReplaceFile(const ghc::filesystem::path& file, std::string_view content, unsigned mode = 0644);

// The same for content that comes piece by piece. A link in the file's place is replaced, not
// followed, and what isn't finished leaves nothing behind: the next replacement of the same file
// removes what a killed process has left.
//
//   Replacement file(path);
//   while (More()) if (!file.Write(Next())) return false;
//   return file.Finish();
class Replacement {
 public:
  explicit Replacement(const ghc::filesystem::path& file, unsigned mode = 0644);
  ~Replacement();
  Replacement(const Replacement&) = delete;
  Replacement& operator=(const Replacement&) = delete;

  // False when no file can be made there; the operations then fail.
  explicit operator bool() const { return static_cast<bool>(out_); }
  bool Write(std::string_view piece);
  bool Finish();  // once, at the end

  // Where the content lies until then. Another program may write it there.
  const std::string& path() const { return beside_; }

 private:
  const ghc::filesystem::path file_;
  std::string beside_;
  Descriptor out_;
  unsigned mode_;
};

// Returns when a file's content has reached the disk, or which files a folder holds: a rename only
// lasts once its folder has been written out. False: that can't be said.
bool ReachesDisk(const ghc::filesystem::path& path);

// Removes a file that somebody has left behind, unless a process still holds it with `flock`.
bool RemoveUnlessHeld(const ghc::filesystem::path& file);

// For a stored file that nobody can read any more, and whose content only the user could replace:
// renames it to "NAME.damaged", so that a new one can begin in its place. An earlier one of that
// name goes. False: it is still there, so store nothing.
bool PutDamagedAside(const ghc::filesystem::path& file);

// None when it can't be read as a whole.
std::optional<std::string> ReadWholeFile(const ghc::filesystem::path& file);

// Keeps other threads and processes out of a file that several change: reading, changing and
// replacing happen under one lock. It lies on a file of its own next to the other, since that one
// is replaced. Homes may lie on servers that know no locks: there only other computers aren't kept
// out.
class FileLock {
 public:
  // Waits for its turn. `lockFile` is made when it is missing, and never removed.
  explicit FileLock(const ghc::filesystem::path& lockFile);

  // False when the lock file can't be made: change nothing then.
  explicit operator bool() const { return static_cast<bool>(file_); }

 private:
  Descriptor file_;
};
