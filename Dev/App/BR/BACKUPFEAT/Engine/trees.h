// The two trees between which runs copy: the user's originals, and their copies on the volume that
// takes the backups. How files and folders are opened in them, whatever others do there meanwhile.
//
// Others may put things among the originals, say into "Public/Drop Box", and on most external
// volumes everybody may write, also into a backup. A link that somebody else has put there would
// lead the run to files that only its user can read or change. So folders are opened step by step,
// and
// - among the copies no link is followed;
// - among the originals a link is followed when it belongs to the user, to the system, or to the
//   owner of what it leads to. Where a volume ignores owners, it must lead to the same volume.
//
// What lies behind any other link can't be opened: ELOOP.

#pragma once

#include <sys/stat.h>

#include <string>

#include "Dev/Foun/descriptor.h"
#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/folder.h"

enum class Tree { kOriginals, kCopies };

constexpr Tree Other(Tree tree) {
  return tree == Tree::kOriginals ? Tree::kCopies : Tree::kOriginals;
}

// Takes some 40 us. A folder that stays open keeps its volume from being ejected, and goes on being
// written to when its drive has been pulled: open it for the files that lie in it, no longer.
Folder OpenFolder(Tree tree, const ghc::filesystem::path& folder);

// To read it. What was a file when it was listed may be anything by now.
Descriptor OpenFile(Tree tree, const Folder& folder, const std::string& name);

// Of what has this name. A link that is followed to a file counts as that file, one to anything
// else as a link. False: errno.
bool StateOf(Tree tree, const Folder& folder, const std::string& name, struct stat& state);

// False with EEXIST: something has that name already, and stays.
bool RenameToFree(const Folder& folder, const std::string& from, const std::string& to);

// The file of the first name takes the place of another one. Among the copies, a newer one moves
// aside, and so does what is no file: the user may have nothing else of it. False: errno.
bool RenameOver(Tree tree, const Folder& folder, const std::string& from, const std::string& to);

// Gives what is in the way a free name: "a" becomes "a 1". Nothing is ever deleted in a backup.
bool MoveAside(const Folder& folder, const std::string& name);

// The folder of this name, which is made when it is missing. What else has the name moves aside
// among the copies, and stays among the originals: there is none then.
Folder MakeFolder(Tree tree, const Folder& above, const std::string& name, mode_t rights = 0777);
