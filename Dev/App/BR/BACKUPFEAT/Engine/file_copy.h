// Copies files and folders, for backups and restores alike.
//
// A file is replaced as a whole: its new content is written beside the old one (unfinished_file.h),
// and renamed when it has reached the disk. So the old file or the new one is always there, also
// after a power cut. New files wait for their names until there are thousands, which then reach the
// disk together.
//
// A file that is written to while it is copied is copied once more. One that never rests counts as
// left out, though its newest state is kept: with an older date, so that the next run copies it.
//
// Only a volume that is full, locked or gone ends the run. What else can't be copied (a bad sector,
// a file too large for the file system) is left out.

#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/new_work.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/run_progress.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/thread_pool.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/trees.h"
#include "Dev/App/BR/BRC/file_change.h"
#include "Dev/CPL/disk.h"

class FileCopy {
 public:
  // A side of the copy. Without its base, which is never made, the volume has gone.
  struct Side {
    ghc::filesystem::path base;
    std::string volume;  // its UUID or device; empty: not known
  };

  // Hears of each file that has come to its place. Called by any thread.
  using Note = std::function<void(FileChange&&)>;

  // A backup copies from the originals, a restore from their copies. Ends the run when another
  // volume has come in the place of one of them since the files were found. Later that can't happen
  // unnoticed: something is read and written all the time.
  FileCopy(ICPLDisk& disk, RunProgress& progress, Tree from, Side source, Side target, Note note);

  // For restores: such files aren't replaced, and count as left out. `work` outlives the object.
  void Keep(NewWork& work) { newWork_ = &work; }

  // A folder and its counterpart, open for the files that lie in them. For one thread.
  struct Folders {
    Folder from, to;
    ghc::filesystem::path fromPath, toPath;
    mode_t rights;       // what others may get of new files
    std::string volume;  // mount point of that to which they go
  };
  // Makes `to` with all that is missing above it, up to the base. None: that is left out, or has
  // ended the run. Any number of threads.
  std::optional<Folders> Open(const ghc::filesystem::path& from, const ghc::filesystem::path& to);

  // What is in the way of a new file has come there only lately: a backup replaces it, a restore
  // leaves it alone. `keepsOld`: the old file moves aside. Any number of threads, each with other
  // files.
  void CopyFile(const Folders& folders, const std::string& name, bool isNew, bool keepsOld = false);

  // Lets a thread do this part of the work.
  void Enqueue(std::function<void()> task) { pool_.Enqueue(std::move(task)); }

  // Returns when all that was queued is done, also after a run that was ended. The last files get
  // their names. Folders that were made take over the times of their originals; after a run that
  // was ended, those that stayed empty go. Once.
  void Finish();

  // Whether originals had gone when their turn came. They may lie elsewhere by now.
  bool missesOriginals() const { return missesOriginals_; }
  // The originals that were there, and count as left out.
  const std::set<ghc::filesystem::path>& leftOut() const { return leftOut_; }

  // The mount points of all volumes to which files went: the user's own links may lead to several.
  // Once these are synced, all is sure to last.
  const std::set<std::string>& volumes() const { return volumes_; }

 private:
  // New files whose content may not have reached the disk yet, by their folders.
  struct Unnamed {
    std::string written, name;
    FileChange original;
  };
  struct UnnamedIn {
    std::string volume;
    std::vector<Unnamed> files;
  };
  using Folderwise = std::map<ghc::filesystem::path, UnnamedIn>;

  bool IsRestore() const { return from_ == Tree::kCopies; }
  mode_t RightsAt(const ghc::filesystem::path& to) const;
  Folder Make(const ghc::filesystem::path& from, const ghc::filesystem::path& to);
  bool Write(const Folders& folders, const std::string& name, bool isNew, bool keepsOld);
  bool Replace(const Folders& folders, const std::string& written, const std::string& name) const;
  void NameLater(const Folders& folders, Unnamed file);
  void GiveNames(Folderwise files);
  void GiveNamesIn(const ghc::filesystem::path& path, int error, std::vector<Unnamed>& files);
  bool GiveName(const Folder& folder, const Unnamed& file) const;
  void Failed(Tree tree, const ghc::filesystem::path& path);
  void LeaveOut(const ghc::filesystem::path& path, const std::string& reason);
  bool HasGone(const Side& side);
  void EndWithout(const Side& side);

  ICPLDisk& disk_;
  RunProgress& progress_;
  const Tree from_, to_;
  const Side source_, target_;
  const bool knowsRights_;  // the volume from which files come
  const Note note_;
  NewWork* newWork_ = nullptr;
  std::atomic<bool> missesOriginals_{false};
  std::mutex mutex_;
  std::set<std::string> volumes_;
  std::set<ghc::filesystem::path> leftOut_;
  Folderwise unnamed_;
  size_t unnamedFiles_ = 0;
  uint64_t unnamedBytes_ = 0;
  std::map<ghc::filesystem::path, ghc::filesystem::path> madeFolders_;  // and their originals
  ThreadPool pool_;  // the last one: its tasks use all others
};
