// Files on the volumes of a modelled Mac.

#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <string>

#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/loaded_library.h"
#include "mac/disks.h"
#include "mac/host.h"
#include "outside/include/drivelogic.h"

namespace fs = ghc::filesystem;

// Takes the name without "/dev/", such as "disk1s6". It looks the volume up on each call and so
// follows one that was mounted elsewhere. If there is none, the test fails but goes on with a path
// that shouldn't exist.
inline fs::path MountPoint(const std::string& device) {
  for (const mac::StatFs& volume : mac::getmntinfo()) {
    if (volume.f_mntfromname == "/dev/" + device) return volume.f_mntonname;
  }
  ADD_FAILURE() << device << " isn't mounted";
  return "/none";
}

inline fs::path Home() {
  // The home folder is found as the parent of the user's Library.
  return fs::path(*mac::UserDirectory(mac::Directory::kLibrary)).parent_path();
}

// With its folders.
inline void MakeFile(const fs::path& path, size_t bytes) {
  // Opening a file doesn't create its folders, so they come first.
  fs::create_directories(path.parent_path());
  std::ofstream(path) << std::string(bytes, 'x');
}

inline Loaded<IDRIVELOGIC> LoadDriveLogic() {
  return LoadObject<CreateDriveLogicFunction>("DRIVELOGIC", "CreateNew_DRIVELOGIC");
}
