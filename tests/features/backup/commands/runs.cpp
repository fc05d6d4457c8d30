// Commands that start backups and restores.

#include <algorithm>

#include "tests/features/backup/commands/feature.h"

// Sends orders for backups and restores and checks how each is answered: refused, failed on one
// volume, or carried out although the names in it are stale. Chosen builds most orders, Send
// passes them on and Says takes the answer. Where the answer doesn't prove enough, a test looks
// for the files on the modelled volumes or asks for the stored preference with command 1. The
// first test takes an answer for each order, and so can end by checking that nothing else was
// said.
TEST_F(BackupFeature, RefusesWhatCannotBeBackedUp) {
  const PATH_INFO store = Volume("Store"), unmounted = Volume("Extra");
  // Its device and GUID were read while it was mounted, so the order below names a volume that has
  // since gone away.
  Diskutil({"unmount", unmounted.path});
  Json::Value gone = Chosen("sata", store, {});
  // One object serves several commands: whichever of the three keys a command reads, 77 is a
  // number that none of the three modelled drives has.
  gone["BR_DISK_INDEX"] = gone["PHYSICAL_DRIVE_NUMBER"] = gone["RESTORE_DISK_INDEX"] = 77;
  Json::Value unreadable;
  // An object stands where a serial number should be text: valid JSON, but no usable command.
  unreadable["SERIAL_NUM"] = Json::objectValue;
  const struct {
    int command;
    Json::Value members;
    int answer, error;
  } cases[] = {
      {4, gone, 5, 3},
      {5, gone, 6, 4},
      {6, gone, 14, 5},
      {7, gone, 11, 2},
      {11, gone, 16, 8},
      {10, gone, 15, 2},
      {4, Chosen("system", unmounted, {}), 5, 2},
      {4, Chosen("sata", store, {{"/Volumes/Work/../../etc", "", ""}}), 5, 2},
      {4, Chosen("sata", store, {{"//Volumes/Work", "", ""}}), 5, 2},
      {5, Chosen("sata", store, {{"relative", "", ""}}), 6, 2},
      {6, Chosen("sata", store, {}), 14, 2},  // nothing is chosen for it
      {12, {}, 18, 2},
      {8, unreadable, 20, 0},  // the answers that follow are not for the service
      {14, {}, 20, 0},
      {0, {}, 20, 0},
  };
  // The refused folders include one that begins like a volume's path but leads out of it:
  // /Volumes/Work/../../etc is /etc.
  for (const auto& each : cases) {
    // The answer is taken before the next order goes out, because four cases share answer 5 and
    // could otherwise be mixed up.
    Send(each.command, each.members);
    EXPECT_EQ(Says(each.answer)["ERR_TYPE"], each.error) << each.command << each.members;
  }
  // The return value 1 doesn't mean that the text was understood; the refusal comes as message 20.
  EXPECT_EQ(modules->SendP2FMessage(product::FeatureId("BR"), "no JSON"), 1);
  EXPECT_EQ(Says(20)["ERR_TYPE"], 0);
  EXPECT_TRUE(HasSaidAll());
}

TEST_F(BackupFeature, VolumeThatTakesNoBackupIsToldAndKeepsNoOtherFromIts) {
  const fs::path folder = MountPoint("Store") / "texts";
  Write(folder / "a.txt", "text");
  // Both orders are for the same drive, and the second target doesn't replace the first. Command 6
  // therefore has two volumes to serve: Work, which will fail, and Notes, which must get its copy
  // all the same.
  for (const char* target : {"Work", "Notes"}) {
    Send(7, Chosen("usb-nvme", Volume(target), {{folder, "", ""}}));
    EXPECT_EQ(Says(11)["ERR_TYPE"], 0);
  }
  const fs::path notes = MountPoint("Notes");
  const std::string work = Volume("Work").path;
  Json::Value automatic;
  automatic["BR_DISK_INDEX"] = NumberOf("usb-nvme");
  // The second state lifts the write protection, so that the lock alone makes the volume fail.
  for (const char* state : {"readonly=1", "readonly=0 encrypted=1 locked=1"}) {
    Macctl("volume " + work + " " + state);
    Send(6, automatic);
    // Here 0 only means that the run was accepted; the failed volume shows in message 7.
    EXPECT_EQ(Says(14)["ERR_TYPE"], 0);
    Says(13);
    EXPECT_EQ(Says(7)["ERR_TYPE"], 2) << state;
  }
  const fs::recursive_directory_iterator copies(notes);
  EXPECT_TRUE(
      std::any_of(copies, {}, [](const auto& copy) { return copy.path().filename() == "a.txt"; }));
}

// Its user would hear that he has stopped it.
TEST_F(BackupFeature, IsNotCutOffByAnUpdateOfItsModule) {
  const fs::path folder = MountPoint("Store") / "texts";
  Write(folder / "a.txt", "text");
  // Set before the order, so that the first progress message finds it. Unloading in the middle of
  // the copy has to give 2, and the backup still has to end with 0.
  whileCopying = [&] { Unload(2); };
  Send(4, Chosen("usb-nvme", Volume("Work"), {{folder, "", ""}}));
  EXPECT_EQ(Says(5)["ERR_TYPE"], 0);
  Unload();
}

// While a page was open, the drive has got another number, and another drive its old one. Or its
// user has chosen another volume, of which the page changes only the device.
TEST_F(BackupFeature, AVolumeIsFoundByWhicheverOfItsNamesIsStillOfTheOrderedDrive) {
  const fs::path file = MountPoint("Notes") / "texts/a.txt";
  Write(file, "text");
  const std::vector<PATH_INFO> folders = {{file.parent_path(), "", ""}};
  const PATH_INFO store = Volume("Store"), work = Volume("Work");
  // What was the container's first volume is the drive's EFI partition now.
  const std::string efi = DiskOf("usb-nvme") + "s1";
  // In the first case only the device is on the drive sata, so Store is found by it; in the second
  // only the GUID is. In the third the device is on the right drive but is no longer the volume
  // meant, so the GUID decides for Work.
  const struct {
    const char *drive, *before;
    PATH_INFO target, found;
  } cases[] = {{"sata", "Photos", {store.path, "", work.volGuid}, store},
               {"sata", "Photos", {work.path, "", store.volGuid}, store},
               {"usb-nvme", "Vault", {efi, "", work.volGuid}, work}};
  Json::Value home;
  home["BR_OPR_TYPE"] = 0;
  for (const auto& [command, answer] : {std::pair(7, 11), std::pair(4, 5), std::pair(5, 6)}) {
    for (const auto& [drive, before, target, found] : cases) {
      // Another target is stored first, so that the volume read back below must come from the
      // order under test and not from an earlier round.
      Send(7, Chosen(drive, Volume(before), folders));
      EXPECT_EQ(Says(11)["ERR_TYPE"], 0);
      Send(command, Chosen(drive, target, folders));
      EXPECT_EQ(Says(answer)["ERR_TYPE"], 0);
      home["BR_DISK_INDEX"] = NumberOf(drive);
      Send(1, home);
      const Json::Value chosen = Says(1)["BACKUP_PREF"]["BACKUP_INFO"];
      EXPECT_EQ(chosen["TARGET_VOL_INFO"]["VOL_GUID"], found.volGuid) << command << target.path;
    }
    // The second one is that of a partition that has gone.
    for (const PATH_INFO& target : {work, PATH_INFO{store.path + "9", "", ""}}) {
      // Both names of Work agree, but it lies on usb-nvme, so neither fits an order for sata.
      Send(command, Chosen("sata", target, folders));
      EXPECT_EQ(Says(answer)["ERR_TYPE"], 2) << command << target.path;
    }
  }

  Json::Value restore;
  restore["BR_DISK_INDEX"] = NumberOf("sata");
  restore["RESTORE_DISK_INDEX"] = NumberOf("usb-nvme");
  Send(10, restore);
  // The list from answer 15 goes back unchanged as the choice of what to restore.
  restore["RESTORE_INFO"] = Says(15)["RESTORE_INFO"];
  // This is the system's own disk number, not the place in the list: from disk5, substr(4) leaves
  // 5.
  restore["PHYSICAL_DRIVE_NUMBER"] = std::stoi(DiskOf("usb-nvme").substr(4));
  fs::remove(file);
  Send(11, restore);
  EXPECT_EQ(Says(17)["ERR_TYPE"], 0);
  EXPECT_TRUE(fs::exists(file));
}

TEST_F(BackupFeature, ARestoreListIsOnlyEmptyWhenTheVolumesOfTheDriveAreKnown) {
  Json::Value drives;
  drives["BR_DISK_INDEX"] = NumberOf("sata");
  drives["RESTORE_DISK_INDEX"] = NumberOf("usb-nvme");
  Send(10, drives);
  EXPECT_EQ(Says(15)["ERR_TYPE"], 0);
  // From here on diskutil always fails, so the same order must end with error 2 and not pass for a
  // drive with nothing to restore.
  Macctl("fault program diskutil status=1 times=always");
  Send(10, drives);
  EXPECT_EQ(Says(15)["ERR_TYPE"], 2);
}
