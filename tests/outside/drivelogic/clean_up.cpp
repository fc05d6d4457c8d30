// Caches and trash: what is listed is what a purge deletes, and nothing else ever is.

#include <thread>

#include "mac/control/control.h"
#include "tests/outside/drivelogic/volume_files.h"
#include "tests/support/macctl.h"

namespace {

using Handlers = std::vector<CLEAN_HANDLE_INFO>;
using Bytes = std::map<std::string, uint64_t>;

class CleanUp : public testing::Test {
 protected:
  // Initialising ties the handlers to one volume, and the scan then fills in their sizes. A later
  // call for another volume replaces them, after which the older list can't be purged.
  Handlers List(const std::string& volume) {
    Handlers handlers;
    EXPECT_EQ(logic_->InitCleanHandlers(volume), DRIVELOGIC_DONE) << volume;
    EXPECT_EQ(logic_->ScanCleanHandlers(handlers), DRIVELOGIC_DONE) << volume;
    return handlers;
  }
  // By volume, for all handlers together.
  static Bytes Listed(const Handlers& handlers) {
    // Adding makes an entry even for zero bytes, so comparing the whole map also shows which
    // volumes were named.
    Bytes sum;
    for (const CLEAN_HANDLE_INFO& handler : handlers) {
      uint64_t bytes = 0;
      for (const VolumeBytes& one : handler.volumes) {
        sum[one.volume] += one.bytes;
        bytes += one.bytes;
      }
      // The handler's own total has to agree with the sum over its volumes.
      EXPECT_EQ(handler.bytesUsed, bytes) << handler.defaultName;
    }
    return sum;
  }
  // Passes on only the names, each one selected, and not the sizes or volumes that were listed.
  // What was freed is added to the map, so a caller who wants exact sums starts with an empty one.
  uint32_t Purge(const Handlers& handlers, Bytes* freed = nullptr) {
    std::vector<CLEAN_SELECTION> selection;
    for (const CLEAN_HANDLE_INFO& one : handlers) selection.push_back({one.defaultName, true});
    std::vector<VolumeBytes> purged;
    const uint32_t result = logic_->PurgeCleanHandlers(selection, purged);
    for (const VolumeBytes& one : purged) {
      if (freed != nullptr) (*freed)[one.volume] += one.bytes;
    }
    return result;
  }

  const mac::control::TestMachine machine_{{"system", "sd-card", "flash"}};
  const Loaded<IDRIVELOGIC> logic_ = LoadDriveLogic();
};

TEST_F(CleanUp, FreesWhatWasListedOnEachVolume) {
  MakeFile(Home() / "Library/Caches/app/deep/a", 1000);
  MakeFile(Home() / ".Trash/b", 20);
  MakeFile(Home() / "Documents/kept", 5);
  MakeFile(MountPoint("disk1s6") / ".Trashes/501/c", 300);
  // Trash folders on a volume are named by user ID. Only 501 is counted and emptied, and 502
  // belongs to someone else.
  MakeFile(MountPoint("disk1s6") / ".Trashes/502/kept", 7);
  MakeFile(MountPoint("disk2s2") / ".Trashes/501/folder/d", 4000);
  // On the same disk as disk2s2, but a volume of its own, so cleaning disk2s2 must leave it alone.
  MakeFile(MountPoint("disk2s5") / ".Trashes/501/kept", 1);
  // Links lead to files that must stay.
  fs::create_symlink(Home() / "Documents", Home() / ".Trash/link");
  // Makes Library/Caches on this volume lead to Documents/Caches in the home folder. Its 6 bytes
  // must not show up in the 4000 expected for disk2s2.
  fs::create_symlink(Home() / "Documents", MountPoint("disk2s2") / "Library");
  fs::create_directories(Home() / "Documents/Caches");
  MakeFile(Home() / "Documents/Caches/kept", 6);

  // The size of a symbolic link is the length of the path it holds. The link in the trash
  // therefore counts with that length, and not with what lies behind it.
  const uint64_t link = (Home() / "Documents").string().size();
  for (const auto& [volume, expected] : std::map<std::string, Bytes>{
           {"disk1", {{"disk1s1", 1020 + link}, {"disk1s6", 300}}},
           {"disk2s2", {{"disk2s2", 4000}}},
       }) {
    Bytes freed;
    const Handlers handlers = List(volume);
    EXPECT_EQ(handlers.size(), 2u);
    EXPECT_EQ(Listed(handlers), expected);
    EXPECT_EQ(Purge(handlers, &freed), DRIVELOGIC_DONE);
    EXPECT_EQ(freed, expected);
    // Volumes may still be listed after the purge, but with nothing left on them.
    for (const auto& [name, bytes] : Listed(List(volume))) EXPECT_EQ(bytes, 0u) << name;
  }
  // The .Trash folder itself is among them: a purge takes the contents and leaves the folder.
  for (const fs::path& kept :
       {Home() / "Documents/kept", Home() / "Documents/Caches/kept", Home() / ".Trash",
        MountPoint("disk1s6") / ".Trashes/502/kept", MountPoint("disk2s5") / ".Trashes/501/kept"}) {
    EXPECT_TRUE(fs::exists(kept)) << kept;
  }
}

TEST_F(CleanUp, StrikesNoOtherVolume) {
  const auto trashOf = [](const std::string& device) {
    return MountPoint(device) / ".Trashes/501/file";
  };
  MakeFile(trashOf("disk3s1"), 10);
  MakeFile(trashOf("disk2s1"), 10);
  const Handlers stick = List("disk3s1");

  List("disk2s1");  // by another user
  // The stick's handlers were replaced by the second listing, so they are refused rather than
  // applied to disk2s1.
  EXPECT_EQ(Purge(stick), DRIVELOGIC_NO_HANDLERS);

  // Makes the stick's handlers current again, so that the next refusal is due to the detached
  // drive alone.
  List("disk3s1");
  Macctl("detach flash");
  EXPECT_EQ(Purge(stick), DRIVELOGIC_NO_HANDLERS);
  Macctl("attach flash2 like=flash");  // gets the disk number
  MakeFile(trashOf("disk3s1"), 10);
  // Another stick now answers to disk3s1, so an equal device name isn't enough to let the old
  // handlers through.
  EXPECT_EQ(Purge(stick), DRIVELOGIC_NO_HANDLERS);
  Handlers none;
  // There was no new initialising, so the scan still means the volume that has gone.
  EXPECT_EQ(logic_->ScanCleanHandlers(none), DRIVELOGIC_UNKNOWN_VOLUME);

  EXPECT_TRUE(fs::exists(trashOf("disk2s1")));
  EXPECT_TRUE(fs::exists(trashOf("disk3s1")));
  // With a fresh listing the same file can be deleted, which shows that the refusals above came
  // from the outdated handlers.
  EXPECT_EQ(Purge(List("disk3s1")), DRIVELOGIC_DONE);
  EXPECT_FALSE(fs::exists(trashOf("disk3s1")));
  logic_->DeactivateCleanHandlers();
  EXPECT_EQ(Purge(stick), DRIVELOGIC_NO_HANDLERS);
  EXPECT_EQ(logic_->InitCleanHandlers("disk9"), DRIVELOGIC_UNKNOWN_VOLUME);
}

TEST_F(CleanUp, SparesAVolumeThatIsMountedInTheTrash) {
  const fs::path inner = MountPoint("disk1s6") / ".Trashes/501/folder/stick";
  MakeFile(inner.parent_path() / "file", 10);
  MakeFile(MountPoint("disk3s1") / "kept", 7);
  Macctl("volume disk3s1 mount=" + inner.string());
  // If the stick weren't mounted here, the checks below would prove nothing.
  ASSERT_TRUE(fs::exists(inner / "kept"));
  // Only the file beside the mount point counts, without the 7 bytes on the stick.
  EXPECT_EQ(Listed(List("disk1s6"))["disk1s6"], 10u);
  Purge(List("disk1s6"));
  EXPECT_TRUE(fs::exists(inner / "kept"));
  EXPECT_FALSE(fs::exists(inner.parent_path() / "file"));
}

// People put RAM disks there.
TEST_F(CleanUp, SparesAVolumeThatIsMountedInTheFoldersPlace) {
  const fs::path stick = MountPoint("disk3s1");
  // Mounted in place of Library/Caches, "kept" would lie among the caches. In place of .Trashes,
  // "501/kept" would lie in the user's trash.
  for (const char* file : {"kept", "501/kept"}) MakeFile(stick / file, 7);
  for (const char* folder : {"Library/Caches", ".Trashes"}) {
    const fs::path place = MountPoint("disk1s6") / folder;
    // The mount point has to be a new, empty folder. In the second round the stick moves on from
    // the first place.
    fs::remove_all(place);
    fs::create_directories(place);
    Macctl("volume disk3s1 mount=" + place.string());
    const Handlers handlers = List("disk1");
    for (const auto& [volume, bytes] : Listed(handlers)) EXPECT_EQ(bytes, 0u) << volume;
    // Finding nothing to delete counts as success.
    EXPECT_EQ(Purge(handlers), DRIVELOGIC_DONE);
    for (const char* file : {"kept", "501/kept"}) EXPECT_TRUE(fs::exists(place / file)) << place;
  }
}

// Whoever may write on the volume can put one in a folder's place at any moment.
TEST_F(CleanUp, NeverStrikesWhatALinkLeadsTo) {
  const fs::path volume = MountPoint("disk3s1"), documents = volume / "Documents";
  // One letter for each folder that is swapped: with .Trashes replaced, .Trashes/501 leads to
  // Documents/501, and with .Trashes/501 replaced it leads to Documents itself.
  const fs::path letters[] = {documents / "letter", documents / "501/letter"};
  for (const fs::path& letter : letters) MakeFile(letter, 100);
  fs::create_directories(volume / ".Trashes/501");

  std::atomic<bool> isOver = false;
  std::thread stranger([&] {
    while (!isOver) {
      for (const char* folder : {".Trashes", ".Trashes/501"}) {
        // Puts a link in the folder's place for a moment and then the folder back. A rename that
        // fails throws and would end the process, so this also relies on purges leaving both
        // folders where they are.
        fs::rename(volume / folder, volume / "away");
        fs::create_symlink(documents, volume / folder);
        std::this_thread::yield();
        fs::remove(volume / folder);
        fs::rename(volume / "away", volume / folder);
      }
    }
  });
  // A swap has to fall between two steps of a purge to matter, which is down to chance, hence the
  // many rounds.
  for (int i = 0; i < 2000; ++i) Purge(List("disk3s1"));
  isOver = true;
  // The thread uses local variables of this test, so it must have ended before they go.
  stranger.join();
  for (const fs::path& letter : letters) EXPECT_TRUE(fs::exists(letter)) << letter;
}

TEST_F(CleanUp, PassesOverWhatLiesTooDeep) {
  const fs::path trash = MountPoint("disk3s1") / ".Trashes/501";
  fs::path deep = trash;
  for (int level = 0; level < 200; ++level) deep /= "d";
  MakeFile(deep / "file", 10);
  MakeFile(trash / "file", 10);
  const Handlers handlers = List("disk3s1");
  // Of the 20 bytes in the trash only those of the upper file are listed, as the other lies 200
  // folders down.
  EXPECT_EQ(Listed(handlers)["disk3s1"], 10u);
  // Leaving something behind is reported even though the upper file was deleted.
  EXPECT_EQ(Purge(handlers), DRIVELOGIC_CANNOT_DELETE);
  EXPECT_TRUE(fs::exists(deep / "file"));
  EXPECT_FALSE(fs::exists(trash / "file"));
}

TEST_F(CleanUp, SaysWhatItCouldNotDelete) {
  const fs::path file = MountPoint("disk3s1") / ".Trashes/501/file";
  MakeFile(file, 10);
  const Handlers stick = List("disk3s1");
  // Locked only after the listing, so the handlers are valid and it is the deleting that fails.
  Macctl("volume disk3s1 readonly=1");
  Bytes freed;
  EXPECT_EQ(Purge(stick, &freed), DRIVELOGIC_CANNOT_DELETE);
  // Not even an entry with zero bytes is reported.
  EXPECT_EQ(freed, Bytes());
  EXPECT_TRUE(fs::exists(file));
}

}  // namespace
