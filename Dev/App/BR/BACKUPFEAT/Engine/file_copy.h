// Copies files and folders, for backups and restores alike.
//
// A file is replaced as a whole: its new content is written beside the old one (unfinished_file.h),
// and then renamed. So the old file or the new one is always there.
//
// Only a volume that is full, locked or gone ends the run. What else can't be copied (a bad sector,
// a file too large for the file system) is left out.

#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "Dev/App/BR/BACKUPFEAT/Engine/run_progress.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/trees.h"
#include "Dev/CPL/disk.h"

class FileCopy {
 public:
  // A side of the copy. Without its base, which is never made, the volume has gone.
  struct Side {
    ghc::filesystem::path base;
    std::string volume;  // its UUID or device; empty: not known
  };

  // A backup copies from the originals, a restore from their copies. Ends the run when another
  // volume has come in the place of one of them since the files were found. Later that can't happen
  // unnoticed: something is read and written all the time.
  FileCopy(ICPLDisk& disk, RunProgress& progress, Tree from, Side source, Side target);

  // A folder and its counterpart, open for the files that lie in them. For one thread.
  struct Folders {
    Folder from, to;
    ghc::filesystem::path path;  // of the first
    mode_t rights;               // what others may get of them in the second
  };
  // Makes `to` with all that is missing above it, up to the base. None: that is left out, or has
  // ended the run. Any number of threads.
  std::optional<Folders> Open(const ghc::filesystem::path& from, const ghc::filesystem::path& to);

  // What is in the way of a new file has come there only lately: a backup replaces it, a restore
  // leaves it alone. True: the file is there now, whoever made it. Any number of threads, each with
  // other files.
  bool CopyFile(const Folders& folders, const std::string& name, bool isNew);

  // At the end. Folders that were made take over the times of their originals; after a run that was
  // ended, those that stayed empty go.
  void Finish();

 private:
  bool IsRestore() const { return from_ == Tree::kCopies; }
  mode_t RightsAt(const ghc::filesystem::path& to) const;
  Folder Make(const ghc::filesystem::path& from, const ghc::filesystem::path& to);
  bool Write(const Folders& folders, const std::string& name, bool isNew);
  bool PutInPlace(const Folder& folder, const std::string& written, const std::string& name,
                  bool isNew) const;
  bool Failed(Tree tree, const ghc::filesystem::path& path);
  bool HasGone(const Side& side);
  void EndWithout(const Side& side);

  ICPLDisk& disk_;
  RunProgress& progress_;
  const Tree from_, to_;
  const Side source_, target_;
  const bool knowsRights_;  // the volume from which files come
  std::mutex mutex_;
  std::map<ghc::filesystem::path, ghc::filesystem::path> madeFolders_;  // and their originals
};
