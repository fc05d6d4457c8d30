// The user has another Mac, or another logic board in the same one. His backup lies under the UUID
// of the old one.

#include "tests/features/backup/engine/engine.h"
#include "tests/support/users.h"

using testing::ElementsAre;

namespace {

// The constructor backs up a letter from the home and a photo from a card, then renames the
// backup's root, so the copies lie under a name that isn't this Mac's and the next backup starts a
// root of its own. Offered() returns the paths of the copies, not of the originals, which shows
// from which root an entry comes.
class NewMac : public BackupEngine {
 protected:
  NewMac() {
    Write(letter_, "text");
    Write(photo_, "pixels");
    EXPECT_EQ(
        BackUp(store_, {{letter_.parent_path(), "", ""}, {photo_.parent_path(), "", ""}}).errType,
        BRFeatMsg::kDone);
    fs::rename(own_, old_);
  }

  // The home has come without them.
  static void ForgetPreferences() {
    fs::remove_all(*mac::UserDirectory(mac::Directory::kApplicationSupport) + "/Orvenda");
  }

  std::vector<std::string> Offered() {
    std::vector<std::string> copies;
    for (const BRCommon::RESTORE_INFO& entry : Listed(kSystem).folders) {
      if (entry.restoreVolumeStatus == RESTORE_POSSIBLE)
        copies.push_back(entry.targetPathInfo.path);
    }
    return copies;
  }

  // Two equal maps mean that no entry has come, gone or got another time of change.
  static std::map<std::string, fs::file_time_type> Content(const fs::path& folder) {
    std::map<std::string, fs::file_time_type> content;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      content[entry.path()] = entry.last_write_time();
    }
    return content;
  }

  // own_ needs store_ and old_ needs own_, so this order has to stay.
  const Volume store_ = Named("Store"), card_ = Named("CARD");
  const fs::path own_ = Root(store_), old_ = own_.parent_path() / "Backup_OLD";
  const fs::path letter_ = Home() / "Documents/letter", photo_ = card_.mountPoint / "DCIM/photo";
};

}  // namespace

TEST_F(NewMac, GetsTheFilesOfTheOldOneWhoseBackupStaysAsItIs) {
  // Written before the snapshot, so a restore that tidied it away would fail the last comparison.
  Write(old_.string() + letter_.parent_path().string() + "/.TalBR-1", "left behind by a kill");
  const auto before = Content(old_);
  // The run with preferences comes first, as they aren't made again once forgotten.
  for (const bool hasPreferences : {true, false}) {
    SCOPED_TRACE(hasPreferences);
    if (!hasPreferences) ForgetPreferences();
    fs::remove(letter_);
    fs::remove(photo_);
    for (const unsigned drive : {kSystem, kCard}) {
      EXPECT_EQ(Restore(drive, Listed(drive)).errType, BRFeatMsg::kDone);
    }
    EXPECT_EQ(Read(letter_), "text");
    EXPECT_EQ(Read(photo_), "pixels");
  }
  EXPECT_EQ(Content(old_), before);
}

TEST_F(NewMac, IsOfferedTheNewestBackupOfItsUsersHomeAndNobodyElses) {
  // The names become Backup_OLDER and Backup_OLDEST.
  const fs::path newer = old_.string() + "ER", strangers = old_.string() + "EST";
  const fs::path others = Home().parent_path() / "somebody/Documents/letter";
  fs::copy(old_, newer, fs::copy_options::recursive);
  for (const fs::path& backup : {newer, strangers}) Write(backup.string() + others.string(), "x");
  // This one is written last, so a choice by age alone would take the stranger's backup.
  Write(strangers / "TalBRDB", "");
  // The copied records have the present time; an hour less makes the first backup the older one.
  fs::last_write_time(old_ / "TalBRDB", fs::file_time_type::clock::now() - std::chrono::hours(1));
  const std::string copy = newer.string() + letter_.parent_path().string();
  EXPECT_THAT(Offered(), ElementsAre(copy));
  ForgetPreferences();
  EXPECT_THAT(Offered(), ElementsAre(copy));
  if (!CanPlayUsers()) return;
  // With its home given away, the newer backup drops out and the older one is offered again.
  ASSERT_EQ(lchown((newer.string() + Home().string()).c_str(), 12345, 12345), 0);
  EXPECT_THAT(Offered(), ElementsAre(old_.string() + letter_.parent_path().string()))
      << "somebody else's home lay in the same place";
}

// On a volume without owners all users of a Mac have one.
TEST_F(NewMac, IsOfferedTheOldBackupUntilItHasOneOfThisUsersHome) {
  Write(own_.string() + Home().parent_path().string() + "/somebody/Documents/letter", "x");
  // This creates the new root with the photo, but without anything from this user's home.
  BackUp(store_, {{photo_.parent_path(), "", ""}});
  EXPECT_THAT(Offered(), ElementsAre(old_.string() + letter_.parent_path().string()));
  const auto cards = Listed(kCard).folders;
  EXPECT_TRUE(std::any_of(cards.begin(), cards.end(), [&](const BRCommon::RESTORE_INFO& entry) {
    return entry.targetPathInfo.path == own_.string() + photo_.parent_path().string();
  })) << "its newest copy";
  Write(Home() / "Pictures/picture", "pixels");
  BackUp(store_, {{Home() / "Pictures", "", ""}});
  // Once the new root holds a folder of his home, the old one's Documents are no longer offered.
  EXPECT_THAT(Offered(), ElementsAre(own_.string() + (Home() / "Pictures").string()));
}

TEST_F(NewMac, IsOfferedTheOldBackupThoughAnotherUserHasBackedTheNewOneUp) {
  // The new root now exists, but holds just the card's photo, so it must not hide the old one.
  BackUp(store_, {{photo_.parent_path(), "", ""}});
  ForgetPreferences();
  EXPECT_THAT(Offered(), ElementsAre(old_.string() + letter_.parent_path().string()));
}
