// Several users of the test's Mac. A user of another name is one whom MAC_USER names: for a volume
// that ignores owners that is enough, since all files there belong to whoever asks. Where owners
// count, he has to be another user of this host, too, which only root can arrange:
//
//   if (!CanPlayUsers()) GTEST_SKIP() << "not root";
//   EXPECT_EQ(StatusOf(ChildOf("second", [&] { ... })), 0);
//
// Callers compare the owner of a file with `geteuid()`, as on any system.

#pragma once

#include <grp.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "mac/disks.h"
#include "mac/host.h"
#include "mac/process.h"
#include "tests/support/child_process.h"
#include "tests/support/machine.h"

// As long as this lives, the test and all that it starts are run by a user whose name has to be
// quoted, and that only UTF-8 spells: whoever uses the product as a whole.
class AnyUser {
 public:
  // His home is on this volume; without one it is where all are.
  explicit AnyUser(const std::string& volume = "") {
    std::string home;
    for (const mac::StatFs& mounted : mac::getmntinfo()) {
      if (mounted.f_mntfromname == "/dev/" + DeviceOfVolume(volume))
        home = mounted.f_mntonname + "/" + kName;
    }
    mac::control::AddUser(kName, home);
    setenv("MAC_USER", kName, 1);
  }
  ~AnyUser() { unsetenv("MAC_USER"); }
  AnyUser(const AnyUser&) = delete;
  AnyUser& operator=(const AnyUser&) = delete;

 private:
  static constexpr char kName[] = "J\u00F6rg M\u00FCller";
};

// Root can, where the others get to the programs: his own home is closed to them.
inline bool CanPlayUsers() {
  namespace fs = std::filesystem;
  fs::path folder = fs::read_symlink("/proc/self/exe");
  while (folder.has_relative_path()) {
    folder = folder.parent_path();
    const bool isOpen = (fs::status(folder).permissions() & fs::perms::others_exec) != fs::perms{};
    if (!isOpen) return false;
  }
  return geteuid() == 0;
}

// What the Mac keeps about itself is any user's to read and write.
inline void OpenMachineForAll() {
  namespace fs = std::filesystem;
  const fs::path machine = std::getenv("MAC_MACHINE");
  const auto open = [](const fs::path& file) {
    fs::permissions(file, fs::perms(fs::is_directory(file) ? 0777 : 0666));
  };
  open(machine);
  for (const auto& entry : fs::directory_iterator(machine)) {
    if (entry.path().filename() == "root") continue;
    open(entry);
    if (!entry.is_directory()) continue;
    for (const auto& file : fs::directory_iterator(entry)) open(file);
  }
}

// Runs `work` in a child process as this user, to whom his home belongs from then on.
template <class Work>
pid_t ChildOf(const std::string& user, Work work) {
  OpenMachineForAll();
  return Child([&] {
    setenv("MAC_USER", user.c_str(), 1);
    const uid_t id = mac::getuid();
    const std::filesystem::path library = *mac::UserDirectory(mac::Directory::kLibrary);
    const std::filesystem::path home = library.parent_path();
    setenv("HOME", home.c_str(), 1);
    bool is = lchown(home.c_str(), id, id) == 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(home)) {
      is = is && lchown(entry.path().c_str(), id, id) == 0;
    }
    ASSERT_TRUE(is && setgroups(0, nullptr) == 0 && setgid(id) == 0 && setuid(id) == 0);
    work();
  });
}
