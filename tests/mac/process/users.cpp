// Users of any name, wherever their homes are, several at one Mac.

#include "tests/support/users.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "mac/control/control.h"
#include "mac/disks.h"
#include "mac/machine/create.h"
#include "mac/machine/machine.h"
#include "mac/message_port.h"
#include "mac/settings.h"

namespace fs = std::filesystem;

namespace {

// Checks that users with unusual names and homes get their own folders, settings and numbers, and
// that several of them can share one machine. The current user is chosen by MAC_USER, set either
// in this process or in the environment of a shell started by SaidBy. The tests that need real
// owners run code through ChildOf and are skipped where users cannot be played; their children
// leave results in the machine's records or on disk, where the parent reads them.
std::string Library() { return *mac::UserDirectory(mac::Directory::kLibrary); }

// Runs the text in a shell as the given user and returns what it printed. A failed start is noted
// as a test failure, but the function still returns.
std::string SaidBy(const std::string& user, const std::string& text) {
  mac::NSTask shell;
  shell.launchPath = "/bin/sh";
  shell.arguments = {"-c", text};
  shell.environment = {{"MAC_USER", user}};
  EXPECT_TRUE(shell.launch()) << shell.launchError();
  shell.waitUntilExit();
  return shell.output();
}

}  // namespace

TEST(Users, OfAnyNameWithAHomeAnywhere) {
  mac::control::TestMachine machine({"usb-sata"});
  const std::string name = "Jörg Müller", root = mac::machine::Folder() + "/root/Users/";
  // The last mount is that of the attached drive, so the third home lies on a volume that can be
  // unplugged. Its path holds a blank and a letter outside ASCII.
  const std::string portable = mac::getmntinfo().back().f_mntonname + "/Jörgs Sachen";
  mac::control::AddUser(name);
  mac::control::AddUser("third", portable);

  const struct {
    std::string user, home;
    uid_t id;
  } kUsers[] = {{"first", root + "first", 501},
                {"second", root + "second", 502},
                {name, root + name, 503},
                {"third", portable, 504}};
  for (const auto& [user, home, id] : kUsers) {
    EXPECT_EQ(SaidBy(user, "printf %s \"$HOME\""), home);
    // The calls below look at MAC_USER each time, so one process can play the users in turn.
    setenv("MAC_USER", user.c_str(), 1);
    EXPECT_EQ(mac::NSUserName(), user);
    EXPECT_EQ(mac::getuid(), id);
    EXPECT_EQ(Library(), home + "/Library");
    EXPECT_TRUE(fs::is_directory(*mac::UserDirectory(mac::Directory::kApplicationSupport)));
    EXPECT_TRUE(mac::IsHidden(Library())) << "as the Finder has it";
    EXPECT_FALSE(mac::IsHidden(home));
    EXPECT_FALSE(mac::NSUserDefaults::standardUserDefaults().hasObject("mine")) << "another's";
    // Written after the check, so that the next user in the loop would find the value if settings
    // were shared.
    mac::NSUserDefaults::standardUserDefaults().setInteger("mine", 1);
  }
  unsetenv("MAC_USER");
}

TEST(Users, WhereOwnersCountNobodyChangesAnothersFiles) {
  if (!CanPlayUsers()) GTEST_SKIP() << "not root";
  mac::control::TestMachine machine({"usb-nvme"});
  const std::string volume = mac::getmntinfo().back().f_mntonname;
  // Anybody may create files in the volume's folder, so only the owner of an existing file decides
  // who can write to it.
  fs::permissions(volume, fs::perms::all);
  const auto writes = [&] {
    // flush brings a failed open or write to light before the stream is turned into a bool.
    const bool written(std::ofstream(volume + "/letter") << "mine" << std::flush);
    struct stat letter;
    stat((volume + "/letter").c_str(), &letter);
    EXPECT_EQ(written, letter.st_uid == geteuid());
    std::ofstream(Library() + "/note") << "in my home";
    // The child's variables are lost with it, so its result goes into the machine's records.
    mac::machine::Record("wrote", written);
    mac::NSTask question;  // a program of his knows the same Mac
    question.launchPath = "/usr/sbin/diskutil";
    question.arguments = {"info", "-plist", volume};
    EXPECT_TRUE(question.launch()) << question.launchError();
    question.waitUntilExit();
    EXPECT_NE(question.output().find(volume), std::string::npos);
  };
  EXPECT_EQ(StatusOf(ChildOf("second", writes)), 0);
  EXPECT_EQ(StatusOf(ChildOf("first", writes)), 0);
  // The second user comes first, creates the letter and owns it; the first user then fails to open
  // it.
  EXPECT_EQ(mac::control::Records("wrote"), (std::vector<mac::Value>{true, false}));
}

// Root's machine may lie where nobody else can look.
TEST(Users, AnothersMachineIsNotLost) {
  if (!CanPlayUsers()) GTEST_SKIP() << "not root";
  mac::control::TestMachine machine({"usb-sata"});
  const std::string own = mac::machine::Folder() + "/root/private";
  const fs::path resting = "/Volumes/.resting/" + mac::machine::Tag() + "-private";
  fs::create_directories(own + "/machine");
  fs::permissions(own, fs::perms::owner_all);
  fs::create_directory(resting);
  // The other user may write here, so if the folder survives it is by decision and not for want of
  // rights.
  fs::permissions(resting, fs::perms::all);
  // The file names the machine to which the resting volume belongs; by this path a lost volume can
  // be told from one in use.
  std::ofstream(resting / "machine") << own + "/machine";
  // This user cannot look into the private folder, and a machine he cannot see must not be taken
  // for one that has ended.
  EXPECT_EQ(StatusOf(ChildOf("second", [] { mac::machine::RemoveLostVolumes(); })), 0);
  EXPECT_TRUE(fs::exists(resting / "machine"));
  fs::remove_all(own);
  // Now the caller can see that the machine is gone, so its volume is cleared away.
  mac::machine::RemoveLostVolumes();
  EXPECT_FALSE(fs::exists(resting));
}
