// Copies files and folders, for backups and restores alike.
//
// A file is replaced as a whole: its new content is written beside the old one under a short name
// of its own, and then renamed. So the old file or the new one is always there, and nobody ever
// sees half of one. What a killed run leaves under such names goes with the next
// (IsUnfinishedCopy).
//
// Only a volume that is full, locked or gone ends the run. What else can't be copied (a bad sector,
// a file too large for the file system) is left out.

#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <string>

#include "Dev/App/BR/BACKUPFEAT/Engine/run_progress.h"
#include "Dev/CPL/disk.h"

bool IsUnfinishedCopy(const std::string& name);

class FileCopy {
 public:
  // A side of the copy. Without its base, which is never made, the volume has gone.
  struct Side {
    ghc::filesystem::path base;
    std::string volume;  // its UUID or device; empty: not known
  };
  enum class Direction { Backup, Restore };

  // Ends the run when another volume has come in the place of one of them since the files were
  // found. Later that can't happen unnoticed: something is read and written all the time.
  FileCopy(ICPLDisk& disk, RunProgress& progress, Direction direction, Side source, Side target);

  // What is in the way of a new file has come there only lately: a backup replaces it, a restore
  // leaves it alone. True: the file is there now, whoever made it. Any number of threads, each with
  // a destination of its own.
  bool CopyFile(const ghc::filesystem::path& from, const ghc::filesystem::path& to, bool isNew);

  // With all that is missing above it, up to the base.
  bool MakeFolder(const ghc::filesystem::path& from, const ghc::filesystem::path& to);

  // At the end. Folders that were made take over the times of their originals; after a run that was
  // ended, those that stayed empty go.
  void Finish();

 private:
  bool Write(const ghc::filesystem::path& from, const ghc::filesystem::path& to, bool isNew);
  bool PutInPlace(const std::string& written, const ghc::filesystem::path& to, bool isNew);
  bool Make(const ghc::filesystem::path& from, const ghc::filesystem::path& to);
  bool IsInPlace(const ghc::filesystem::path& folder) const;
  bool MoveAside(const ghc::filesystem::path& path) const;
  bool Failed(const ghc::filesystem::path& path);
  bool HasGone(const Side& side);
  void EndWithout(const Side& side);

  ICPLDisk& disk_;
  RunProgress& progress_;
  const Direction direction_;
  const Side source_, target_;
  std::mutex mutex_;
  std::map<ghc::filesystem::path, ghc::filesystem::path> madeFolders_;  // and their originals
};
