// Which files of a folder its counterpart lacks or has in another form. Backups compare a folder
// with its copy, restores the copy with the folder.
//
// Passed over are hidden entries, names that begin with a dot, and links to folders. A backup has
// no hidden entries. So what hides itself in its place, as "~/Library" does, didn't come from
// there: somebody else may have put it into the backup.

#pragma once

#include <algorithm>
#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/thread_pool.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/trees.h"
#include "Dev/App/BR/BRC/file_change.h"
#include "Dev/CPL/disk.h"

// The entries of one folder, by their names. A link that is followed (trees.h) to a file counts as
// that file.
struct FolderContainer {
  FolderContainer() = default;
  // `path` is that of the open folder.
  FolderContainer(ICPLDisk& disk, Tree tree, const Folder& folder,
                  const ghc::filesystem::path& path);

  struct File : FileInfo {
    ino_t number;  // of the file itself, whatever its name
  };

  std::unordered_map<std::string, File> files;
  std::vector<std::string> subfolders;
  mode_t rights = 0;                    // of the folder itself
  std::vector<std::string> unfinished;  // unfinished_file.h
  uint64_t unreadable = 0;              // entries of which nothing can be told
};

// One folder with something to copy.
struct FolderChanges {
  struct File {
    std::string name;
    uint64_t size;
    FileTime modifiedTime;
    bool isNew;  // else the counterpart has another one of this name
    ino_t number = 0;
    bool keepsCopy = false;  // what it replaces moves aside
  };

  template <class IsOut>
  void TakeOut(IsOut isOut) {
    files.erase(std::remove_if(files.begin(), files.end(), isOut), files.end());
  }

  ghc::filesystem::path folder, counterpart;
  std::vector<File> files;
  std::vector<File> unchanged;  // only when asked for
  bool isEmpty = false;         // an empty folder that the counterpart lacks
  bool inLocalTime = false;     // as `Differs` has it
};

// Whether a file of this tree counts as changed against the other tree's, be it newer or older.
// What file systems make of dates is no change. `inLocalTime`: one of them may show all dates whole
// quarter hours earlier or later than before.
bool Differs(Tree tree, const FileInfo& file, const FileInfo& other, bool inLocalTime = false);

class FolderComparison {
 public:
  // Receives the folders one after another, in any order. False ends the search.
  using Visitor = std::function<bool(FolderChanges&&)>;

  // Looks for what `tree` has and the other one lacks. `stop` ends a search, too.
  FolderComparison(const ICPLManager& platform, Tree tree, const std::atomic<bool>& stop);

  // This folder is not entered either, by whatever path one comes there.
  void Exclude(const ghc::filesystem::path& folder) { excluded_.push_back(folder); }
  void CollectUnchanged() { collectsUnchanged_ = true; }
  // For runs alone: what a killed one has left on either side goes.
  void RemoveLeftBehind() { removesLeftBehind_ = true; }
  // For backups alone: others lose the rights to the copies of folders that they have lost to the
  // originals. They never get any, so what was closed for a while comes back closed.
  void TakeRights() { takesRights_ = true; }

  // Returns when both trees have been compared. False: the search was ended.
  bool CompareFolder(const ghc::filesystem::path& folder, const ghc::filesystem::path& counterpart,
                     const Visitor& visitor);

  // Whether a folder of the first tree had gone when its turn came. It may lie elsewhere by now.
  bool missesFolders() const { return missesFolders_; }

  // For each file and folder of the first tree that couldn't be read or lies too deep, and so is in
  // no list: the folder of the other tree where it belongs, or its own counterpart.
  const std::vector<ghc::filesystem::path>& unreadable() const { return unreadable_; }

 private:
  struct Search;
  // `mayHaveCounterpart` is false when the folder above has none.
  void Compare(Search& search, const ghc::filesystem::path& folder,
               const ghc::filesystem::path& counterpart, bool mayHaveCounterpart, unsigned depth);
  void CompareFile(const std::string& name, const FolderContainer::File& file,
                   const FolderContainer& others, FolderChanges& changes) const;
  void Enter(Search& search, const ghc::filesystem::path& folder,
             const ghc::filesystem::path& counterpart, bool mayHaveCounterpart, unsigned depth);
  // `rights`: those of its counterpart.
  FolderContainer Entries(Tree tree, const ghc::filesystem::path& folder, bool& isThere,
                          mode_t rights = 0);
  void NoteUnreadable(uint64_t count, const ghc::filesystem::path& counterpart);
  bool HidesInItsPlace(const ghc::filesystem::path& counterpart) const;
  bool IsExcluded(const ghc::filesystem::path& folder) const;

  const Owned<ICPLDisk> disk_;
  const Tree tree_;
  const std::atomic<bool>& stop_;
  std::vector<ghc::filesystem::path> excluded_;
  bool collectsUnchanged_ = false, removesLeftBehind_ = false, takesRights_ = false,
       inLocalTime_ = false;
  std::mutex mutex_;  // for the next one
  std::vector<ghc::filesystem::path> unreadable_;
  std::atomic<bool> missesFolders_{false};
};
