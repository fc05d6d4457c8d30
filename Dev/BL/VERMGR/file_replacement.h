// Puts new files among those of the installed product: all of them or none, whenever the process
// ends.
//
// What they replace waits in a backup folder beside the libraries, at the same relative places,
// together with a list of what is new. That folder comes and goes as a whole, by its name: as long
// as it is there, the old files hold, and whoever finds it brings them back.

#pragma once

#include <string>
#include <vector>

#include "Dev/BL/VERMGR/function_manager.h"
#include "Dev/Foun/filesystem.h"

// Whoever uses it holds FileOperations.
class FileReplacement {
 public:
  // `module` has no dot in its name.
  FileReplacement(const ghc::filesystem::path& libraries, const std::string& module);

  // Moves the files, whose paths are relative to `staged`. What is in "Resources" goes to the
  // folder of that name beside the libraries' own. On failure the old files are back. Nothing is
  // moved while old files of any module aren't back yet: they would come over the new ones later.
  //
  // A file that is older than the one in its place is left out. When that leaves no library, the
  // rest would be old, too: WRONG_VERSION.
  //
  // Nothing that a server can bring keeps the maker's files out: what nobody has signed has no
  // version, and a folder gives way to a file, unless it is a bundle. Files for which there is no
  // room (room.h) are left out.
  eFM_Err Run(const ghc::filesystem::path& staged, std::vector<ghc::filesystem::path> files) const;

  // After those that were cut short. False: some old file isn't back yet, and another try may help.
  static bool RollbackAll(const ghc::filesystem::path& libraries);

 private:
  bool RollbackOldFiles() const;
  ghc::filesystem::path GetCopyPath(const ghc::filesystem::path& file) const;
  void LeaveOutWhatHasNoRoom(const ghc::filesystem::path& staged,
                             std::vector<ghc::filesystem::path>& files) const;
  // False: no library is left.
  bool LeaveOutWhatIsOlder(const ghc::filesystem::path& staged,
                           std::vector<ghc::filesystem::path>& files) const;
  bool Begin(const std::vector<ghc::filesystem::path>& files) const;
  bool BackupOldFiles(const std::vector<ghc::filesystem::path>& files) const;
  eFM_Err ApplyNewFiles(const ghc::filesystem::path& staged,
                        const std::vector<ghc::filesystem::path>& files) const;
  bool AllReachDisk(const std::vector<ghc::filesystem::path>& files) const;
  bool End() const;
  bool RemoveNewFiles() const;

  const ghc::filesystem::path libraries_, backup_;
  const ghc::filesystem::path aside_;  // the backup folder before it holds, and afterwards
};

std::vector<ghc::filesystem::path> EntriesOf(const ghc::filesystem::path& folder);

// The paths of all that lies in the folder and is no folder itself, relative to it. Links are not
// followed.
std::vector<ghc::filesystem::path> FindAllFileAndDir(const ghc::filesystem::path& folder);
