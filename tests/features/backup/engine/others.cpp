// Other users may write to the volume that takes the backups, and to some of the user's folders.

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <thread>

#include "Dev/App/BR/BACKUPFEAT/Engine/unfinished_file.h"
#include "Dev/Foun/folder.h"
#include "tests/features/backup/engine/engine.h"
#include "tests/support/users.h"

namespace {

// The owner given to links and files that must count as somebody else's. Tests that depend on it
// skip themselves unless CanPlayUsers().
constexpr uid_t kStranger = 12345;

class Others : public BackupEngine {
 protected:
  BRFeatMsg BackUpFolder(const fs::path& folder) { return BackUp(store_, {{folder, "", ""}}); }
  // Joined as strings, because the operator / of paths would drop the root when the right side is
  // absolute.
  fs::path CopyOf(const fs::path& folder) { return Root(store_).string() + folder.string(); }

  const Volume store_ = Named("Store"), card_ = Named("CARD");
  const fs::path documents_ = Home() / "Documents", key_ = Home() / "private/key";
};

// A link of another user's. Only the system's user can give files away.
void LinkOfAStranger(const fs::path& to, const fs::path& link) {
  fs::create_symlink(to, link);
  // lchown changes the link itself, where chown would change the file it leads to.
  ASSERT_EQ(lchown(link.c_str(), kStranger, kStranger), 0);
}

// The stranger's link takes the place of a file or folder for a moment.
void Swap(const fs::path& place, const fs::path& to) {
  // The link waits beside the place, such as ".inner" next to "inner", so both are in one folder
  // and can be exchanged.
  const fs::path link = place.parent_path() / ("." + place.filename().string());
  // From the second call on the link is usually there already; symlink then fails and the old one
  // is used again.
  if (symlink(to.c_str(), link.c_str()) == 0) lchown(link.c_str(), kStranger, kStranger);
  for (const int pause : {50, 150}) {
    // The first exchange puts the link in place for some 50 microseconds, the second brings the
    // original back for some 150. As an exchange is atomic, the name itself is never missing. It
    // fails while the place doesn't exist, as the copy before the first backup, and the result is
    // ignored for that.
    renameat2(AT_FDCWD, place.c_str(), AT_FDCWD, link.c_str(), RENAME_EXCHANGE);
    std::this_thread::sleep_for(std::chrono::microseconds(pause));
  }
}

// That begin with this text, in the folder and all below it.
long FilesWith(const std::string& text, const fs::path& folder) {
  // Links are left out, so a file counts where it lies and not where a link shows it. Comparing
  // the beginning lets "letter" match "letter 0" to "letter 4".
  return std::count_if(fs::recursive_directory_iterator(folder), {}, [&](const auto& entry) {
    return entry.is_regular_file() && !entry.is_symlink() &&
           ReadWholeFile(entry.path())->compare(0, text.size(), text) == 0;
  });
}

int RightsOf(const fs::path& path) {
  // Zeroed first, so a path that can't be read gives 0 instead of chance bits.
  struct stat state {};
  stat(path.c_str(), &state);
  return state.st_mode & 0777;
}

}  // namespace

// In place of the copy, or of a folder above it.
TEST_F(Others, NoLinkInABackupIsFollowed) {
  const fs::path bait = Home() / "private", pictures = card_.mountPoint / "2023";
  const struct {
    unsigned drive;
    fs::path folder, link;
  } cases[] = {{kSystem, documents_, CopyOf(documents_)},
               {kSystem, documents_, Root(store_)},
               {kCard, pictures, CopyOf(card_.mountPoint)},
               {kCard, pictures, CopyOf("/Volumes")}};
  for (const auto& [drive, folder, link] : cases) {
    SCOPED_TRACE(link);
    const fs::path copy = CopyOf(folder);
    // Where the copy would seem to lie if the link were followed. With the link in place of the
    // root, for example, that is the bait followed by the whole path of Documents.
    const fs::path secret = bait / copy.lexically_relative(link) / "letter";
    Write(folder / "letter", "mine");
    ASSERT_EQ(BackUpFolder(folder).errType, BRFeatMsg::kDone);
    Write(secret, "private");
    fs::remove_all(link);
    fs::create_directory_symlink(bait, link);

    fs::remove(folder / "letter");
    Restore(drive, Listed(drive));
    // The real copy went with the folder that the link replaced, so anything that came back now
    // would be the bait's.
    EXPECT_EQ(Read(folder / "letter"), "(none)");
    Write(folder / "letter", "changed");
    EXPECT_EQ(BackUpFolder(folder).errType, BRFeatMsg::kDone);
    // The next backup has to build real folders where the link was, and must not write through it.
    EXPECT_EQ(Read(copy / "letter"), "changed");
    EXPECT_EQ(Read(secret), "private");
    EXPECT_TRUE(fs::is_symlink(link.string() + " 1")) << "it has moved aside";
    // The next case plants its own secret in the same bait.
    fs::remove_all(bait);
  }
}

TEST_F(Others, ALinkIsNoCopyAndNoOwner) {
  const fs::path folder = card_.mountPoint / "2023", copy = CopyOf(folder);
  const fs::path owner = CopyOf(card_.mountPoint) / ".volume";
  Write(folder / "letter", "mine");
  // The key holds the card's own UUID, so a ".volume" read through the link would seem right.
  Write(key_, card_.uuid);
  ASSERT_EQ(BackUpFolder(folder).errType, BRFeatMsg::kDone);
  fs::remove(copy / "letter");
  // Read through this link, the copy equals its original, and a comparison that followed it would
  // find nothing to do.
  fs::create_symlink(folder / "letter", copy / "letter");
  fs::remove(owner);
  fs::create_symlink(key_, owner);
  EXPECT_EQ(BackUpFolder(folder).errType, BRFeatMsg::kDone);
  fs::remove(owner);
  // A folder with something in it can't be replaced by simply renaming a file over it.
  fs::create_directories(owner / "in the way");
  EXPECT_EQ(BackUpFolder(folder).errType, BRFeatMsg::kDone);
  fs::remove_all(folder);
  // The original is gone, so this text can come only from a real file in the backup.
  EXPECT_EQ(Read(copy / "letter"), "mine");
  EXPECT_EQ(Read(key_), card_.uuid);

  const List list = Listed(kCard);
  // The list is made while the copy is still a file, and the link takes its place afterwards. A
  // check at listing time alone wouldn't notice it.
  feature.onceListed = [&] {
    fs::remove(copy / "letter");
    fs::create_symlink(key_, copy / "letter");
  };
  EXPECT_EQ(Restore(kCard, list).errType, BRFeatMsg::kFailed);
  EXPECT_EQ(Read(folder / "letter"), "(none)");
}

// Its next names are easily guessed.
TEST_F(Others, NoUnfinishedFileIsWrittenThroughALink) {
  Write(key_, "secret");
  const Folder folder(store_.mountPoint);
  // The unnamed file is gone after this line; its name is wanted for the number in it.
  std::string name = UnfinishedFile(folder, 0644).name();
  const size_t digits = name.find_first_of("0123456789");
  // The comparison comes before the increment, so if the name had number 7, links get the numbers
  // 8, 9 and 10.
  for (uint64_t next = std::stoull(name.substr(digits)), last = next + 3; next++ != last;) {
    fs::create_symlink(key_, store_.mountPoint / (name.substr(0, digits) + std::to_string(next)));
  }
  // It would get one of the names just taken, and opening that without care would write into the
  // key.
  const UnfinishedFile file(folder, 0644);
  EXPECT_EQ(write(file.number(), "text", 4), 4);
  EXPECT_EQ(Read(key_), "secret");
}

TEST_F(Others, WhoseLinkItIsDecidesWhetherItsFileIsCopied) {
  if (!CanPlayUsers()) GTEST_SKIP() << "nobody else can make files of other users";
  const fs::path box = Home() / "Public/Drop Box", theirs = Home().parent_path() / "theirs";
  Write(key_, "secret");
  Write(theirs, "their own");
  Write(box / "letter", "a letter");
  ASSERT_EQ(chown(theirs.c_str(), kStranger, kStranger), 0);
  LinkOfAStranger(key_, box / "to the key");
  LinkOfAStranger(theirs, box / "to their own");
  fs::create_symlink(key_, box / "my own");
  // The link is the user's own, but it leads through a stranger's, and that must be enough to
  // refuse it.
  fs::create_symlink("to the key", box / "by way of theirs");
  fs::create_symlink("nowhere", box / "to nothing");
  LinkOfAStranger(key_.parent_path(), box / "folder");

  EXPECT_EQ(BackUpFolder(box).errType, BRFeatMsg::kDone);
  const fs::path copy = CopyOf(box);
  EXPECT_EQ(Read(copy / "letter"), "a letter");
  // A stranger's link to a file that is his as well reveals nothing of the user's, so it is
  // followed.
  EXPECT_EQ(Read(copy / "to their own"), "their own");
  EXPECT_EQ(Read(copy / "my own"), "secret");
  // They are the letter, "to their own" and "my own". The links to the key by way of the stranger,
  // to nothing and to the folder leave no entry.
  EXPECT_EQ(std::distance(fs::directory_iterator(copy), {}), 3);
  EXPECT_EQ(BackUpFolder(box / "folder").errType, BRFeatMsg::kFailed) << "chosen, then replaced";
  EXPECT_FALSE(fs::exists(copy / "folder"));
}

// There each link seems to be the user's.
TEST_F(Others, WithoutOwnersALinkLeadsToItsOwnVolumeAlone) {
  const fs::path folder = card_.mountPoint / "2023", copy = CopyOf(folder);
  Write(key_, "secret");
  Write(card_.mountPoint / "elsewhere", "picture");
  fs::create_directories(folder);
  fs::create_symlink(key_, folder / "to the key");
  // Relative to the folder 2023, so it ends at "elsewhere" on the same card, while the key lies on
  // the volume of the home.
  fs::create_symlink("../elsewhere", folder / "to a picture");
  EXPECT_EQ(BackUpFolder(folder).errType, BRFeatMsg::kDone);
  EXPECT_EQ(Read(copy / "to a picture"), "picture");
  EXPECT_FALSE(fs::exists(copy / "to the key"));
}

TEST_F(Others, EachUserGetsHisOwnFilesBack) {
  const auto comesBack = [&](const Volume& volume) {
    // Home() is asked at each call, because the user differs from one session to the next.
    const fs::path letter = Home() / "Documents/letter";
    // The text is the user's name, so getting another user's letter back would show.
    Write(letter, mac::NSUserName());
    const unsigned answer = BackUp(volume, {{letter.parent_path(), "", ""}}).errType;
    fs::remove(letter);
    Restore(kSystem, Listed(kSystem));
    EXPECT_EQ(Read(letter), answer == BRFeatMsg::kDone ? mac::NSUserName() : "(none)");
    return answer == BRFeatMsg::kDone;
  };
  // The second turns show that neither user's backup has spoilt the other's.
  for (const char* user : {"first", "second", "first", "second"}) {
    const pid_t session = Child([&] {
      // Set in the child process, so the test itself keeps its user.
      setenv("MAC_USER", user, 1);
      EXPECT_TRUE(comesBack(store_)) << "its files belong to whoever asks";
    });
    EXPECT_EQ(StatusOf(session), 0) << user;
  }

  if (!CanPlayUsers()) GTEST_SKIP() << "nobody else can make files of other users";
  const Volume photos = Named("Photos");
  const fs::path top = Root(photos).parent_path();
  fs::permissions(photos.mountPoint, fs::perms::all);
  const auto uses = [&](const char* user, bool works) {
    EXPECT_EQ(StatusOf(ChildOf(user, [&] { EXPECT_EQ(comesBack(photos), works); })), 0) << user;
  };
  uses("first", true);
  // The folder that holds the backups is closed to others now, so the second user can't make his
  // own in it.
  fs::permissions(top, fs::perms(0755));
  uses("second", false);  // former versions have made it for one user
  uses("first", true);
  const fs::path prepared = Root(photos).string() + "_second";
  // It has the name that the second user's root would get and anybody may write there, but it is
  // owned by whoever runs the test. A backup in it would be in that owner's hands.
  fs::create_directory(prepared);
  fs::permissions(prepared, fs::perms::all);
  uses("second", false);  // somebody else's folder bears his name
  fs::remove(prepared);
  // Now the second one succeeds, which takes the first one's run in between to have opened the
  // upper folder again.
  for (const char* user : {"second", "first"}) uses(user, true);
  EXPECT_EQ(std::distance(fs::directory_iterator(top), {}), 2);
  const fs::path theirs = Root(photos);
  // In a folder that anybody may write to, renaming others' entries is prevented only by its
  // sticky bit.
  const auto moveAway = [&] { EXPECT_NE(rename(theirs.c_str(), (top / "x").c_str()), 0); };
  EXPECT_EQ(StatusOf(ChildOf("second", moveAway)), 0) << "a backup is its owner's";
}

// Backups hold nothing hidden, so somebody else has put it there.
TEST_F(Others, NothingComesBackIntoHiddenFolders) {
  const fs::path agents = "Library/LaunchAgents";
  Write(documents_ / "letter", "mine");
  fs::create_directories(Home() / agents);
  ASSERT_EQ(BackUpFolder(Home()).errType, BRFeatMsg::kDone);
  Write(CopyOf(Home()) / agents / "x.plist", "a program");
  fs::remove(documents_ / "letter");
  EXPECT_EQ(Restore(kSystem, Listed(kSystem)).errType, BRFeatMsg::kDone);
  // The letter shows that the restore has worked, so the empty folder below isn't due to a run
  // that did nothing.
  EXPECT_EQ(Read(documents_ / "letter"), "mine");
  EXPECT_TRUE(fs::is_empty(Home() / agents));
}

TEST_F(Others, NobodyElseGetsRightsByWayOfABackup) {
  const fs::path diary = documents_ / "diary", news = Home() / "Public/news";
  const auto comesBack = [&](const fs::path& folder, const Volume& volume, bool knowsRights) {
    // Otherwise an earlier copy on that volume could be the one that is restored.
    fs::remove_all(Root(store_));
    Write(folder / "page", "text");
    fs::permissions(folder, fs::perms(0750));
    fs::permissions(folder / "page", fs::perms(0640));
    EXPECT_EQ(BackUp(volume, {{folder, "", ""}}).errType, BRFeatMsg::kDone);
    const fs::path copy = Root(volume).string() + folder.string();
    EXPECT_EQ(RightsOf(copy), 0750);
    EXPECT_EQ(RightsOf(copy / "page"), 0640);
    for (const fs::path& each : {copy, copy / "page"}) {
      // The rights of the copy are then worthless, and the restore has to decide by the place the
      // folder goes to.
      if (!knowsRights) fs::permissions(each, fs::perms(0755));  // as exFAT shows all files
    }
    fs::remove_all(folder);
    EXPECT_EQ(Restore(kSystem, Listed(kSystem)).errType, BRFeatMsg::kDone);
    return std::pair(RightsOf(folder), RightsOf(folder / "page"));
  };
  // 0755 without the rights of group and others leaves 0700, for the page too.
  EXPECT_EQ(comesBack(diary, store_, false), std::pair(0700, 0700)) << "for its owner alone";
  EXPECT_EQ(comesBack(news, store_, false), std::pair(0755, 0755)) << "it is public";
  const Volume photos = Named("Photos");
  EXPECT_EQ(comesBack(diary, photos, true), std::pair(0750, 0640));
  fs::remove_all(Root(photos));
  Macctl("volume " + photos.device + " noowners=1");
  // The rights are recorded, but without owners they prove nothing, so 0750 becomes 0700 and 0640
  // becomes 0600.
  EXPECT_EQ(comesBack(diary, photos, true), std::pair(0700, 0600)) << "anybody may change them";
}

TEST_F(Others, WhatIsMadePrivateLaterIsPrivateInItsBackup) {
  const fs::path diary = documents_ / "diary", year = diary / "2023";
  Write(year / "page", "text");
  fs::permissions(diary, fs::perms(0755));
  // Changes the folder above the chosen one and the one inside it; the chosen one keeps 0755
  // throughout.
  const auto afterBackupWith = [&](int above, int inner) {
    fs::permissions(documents_, fs::perms(above));
    fs::permissions(year, fs::perms(inner));
    EXPECT_EQ(BackUpFolder(diary).errType, BRFeatMsg::kDone);
    return std::tuple(RightsOf(CopyOf(documents_)), RightsOf(CopyOf(diary)),
                      RightsOf(CopyOf(year)));
  };
  EXPECT_EQ(afterBackupWith(0755, 0755), std::tuple(0755, 0755, 0755));
  // The copy of Documents loses what its original lost. The inner one would be left with 0500, but
  // its owner keeps all three rights, which gives 0700.
  EXPECT_EQ(afterBackupWith(0711, 0500), std::tuple(0711, 0755, 0700)) << "its owner writes there";
  EXPECT_EQ(afterBackupWith(0755, 0755), std::tuple(0711, 0755, 0700)) << "nothing is opened";
}

// A checked path leads elsewhere a moment later.
TEST_F(Others, SwappedLinksAreNotFollowedEither) {
  if (!CanPlayUsers()) GTEST_SKIP() << "nobody else can make files of other users";
  const fs::path inner = Home() / "Public/Drop Box/inner", copy = CopyOf(inner);
  const fs::path bait = Home() / "private";
  for (int i = 0; i < 50; ++i) {
    Write(bait / std::to_string(i), "secret");
    // These lie where a run would arrive if the backup's root were the link, so both ways of being
    // misled find something to copy.
    Write(bait / copy.lexically_relative(Root(store_)) / std::to_string(i), "secret");
  }
  fs::create_directories(inner);
  Write(inner / "theirs", "letter");
  // Opened before the swapping begins. The path by its descriptor stays with this folder, whatever
  // its name leads to meanwhile.
  const Folder folder(inner);
  const fs::path letters = "/proc/self/fd/" + std::to_string(folder.descriptor());

  std::atomic<bool> ends{false};
  std::thread stranger([&] {
    while (!ends) {
      for (const fs::path& place : {inner, copy, Root(store_)}) Swap(place, bait);
      // Here a single file turns into a link to a secret, not a folder.
      Swap(letters / "theirs", bait / "7");
    }
  });
  for (int round = 0; round < 5; ++round) {
    for (int i = 0; i < 300; ++i) {
      // The names 0 to 49 are also those of the secrets, so a misdirected write would replace one
      // and change the counts below.
      Write(letters / std::to_string(i), "letter " + std::to_string(round));
    }
    BackUpFolder(inner.parent_path());
    // Half of the letters are removed, so each restore has something to write while places are
    // swapped. The answers aren't checked, as a disturbed run may fail.
    for (int i = 0; i < 300; i += 2) fs::remove(letters / std::to_string(i));
    Restore(kSystem, Listed(kSystem));
  }
  ends = true;
  // Counting has to wait until nothing is swapped any more.
  stranger.join();
  // Fifty directly in the bait and fifty in the deeper folder.
  EXPECT_EQ(FilesWith("secret", bait), 100);
  EXPECT_EQ(FilesWith("letter", bait), 0);
  EXPECT_EQ(FilesWith("secret", store_.mountPoint), 0);
  EXPECT_EQ(FilesWith("secret", letters / ""), 0);
  EXPECT_GT(FilesWith("letter", store_.mountPoint), 0) << "it has copied something meanwhile";
}
