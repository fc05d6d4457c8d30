// What user interfaces are told of drives, volumes, and what a backup would copy.

#include "tests/features/backup/commands/feature.h"

using testing::ElementsAre;

namespace {

std::string TextOf(const Json::Value& bytes) {
  std::string text;
  for (const Json::Value& byte : bytes) text += static_cast<char>(byte.asInt());
  return text;
}

// Each as its name, or its volumes' in brackets.
std::vector<std::string> VolumesOf(const Json::Value& drive) {
  std::vector<std::string> names;
  for (const Json::Value& volume : drive["VOL_INFO_LIST"]) {
    std::string& name = names.emplace_back(TextOf(volume["VOLUME_NAME"]));
    for (const Json::Value& inner : volume["APFS_VOL_LIST"]) {
      name += "[" + TextOf(inner["VOLUME_NAME"]) + "]";
    }
  }
  return names;
}

// Of a folder, as "bytes in files".
std::string SizeOf(const Json::Value& folder) {
  const Json::Value& sizes = folder["FILE_SIZE_INFO"];
  return sizes["TOTAL_FOLDER_SIZE"].asString() + " in " +
         sizes["TOTAL_BACKUP_FILES_COUNT"].asString();
}

}  // namespace

TEST_F(BackupFeature, DescribesDrivesWithTheirVolumes) {
  Json::Value command;
  command["BR_DISK_INDEX"] = NumberOf("usb-nvme");
  command["BR_OPR_TYPE"] = 6;
  Send(1, command);
  Json::Value drive = Says(1)["DISK_INFO"]["TARGET_VOL_INFO_LIST"];
  EXPECT_THAT(VolumesOf(drive), ElementsAre("[Work]", "[Work][Vault]", "[Work][Vault][Notes]"));
  EXPECT_EQ(drive["SERIAL_NUM"], SerialOf("usb-nvme"));
  EXPECT_EQ(drive["VOL_CNT"], 3);
  EXPECT_EQ(drive["IS_DISK_LOCKED"], false);

  // Locked volumes are listed, too. They aren't mounted.
  for (const std::string name : {"Work", "Vault", "Notes"}) {
    const std::string volume = Volume(name).path;
    Macctl("volume " + volume + " encrypted=1 locked=1");
    Diskutil({"unmount", volume});
    Send(1, command);
    drive = Says(1)["DISK_INFO"]["TARGET_VOL_INFO_LIST"];
    EXPECT_EQ(drive["VOL_CNT"], 3);
    EXPECT_EQ(drive["IS_DISK_LOCKED"], name == "Notes") << name;
  }
  EXPECT_EQ(drive["VOL_INFO_LIST"][0]["APFS_VOL_LIST"][0]["IS_VOL_ENCRYPTED"], true);

  // Nor does an administrator have to read a partition table for it.
  Diskutil({"partitionDisk", DiskOf("usb-nvme"), "MBR", "apfs", "Safe", "1073741824b"});
  const std::string safe = DeviceOfVolume("Safe");
  Macctl("volume " + safe + " encrypted=1 locked=1");
  Diskutil({"unmount", safe});
  Send(1, command);
  EXPECT_EQ(Says(1)["DISK_INFO"]["TARGET_VOL_INFO_LIST"]["IS_DISK_LOCKED"], true);
  EXPECT_EQ(Macctl("show prompts").size(), 0);

  // The drives from which folders can be chosen.
  command["BR_DISK_INDEX"] = NumberOf("sata");
  command["BR_OPR_TYPE"] = 5;
  Send(1, command);
  const Json::Value drives = Says(1)["DISK_INFO"];
  EXPECT_THAT(VolumesOf(drives["TARGET_VOL_INFO_LIST"]), ElementsAre("Store", "Photos"));
  std::set<std::string> sources;
  for (const Json::Value& source : drives["SRC_DRIVE_LIST"]) {
    sources.insert(source["SERIAL_NUM"].asString());
  }
  EXPECT_EQ(sources, (std::set{SerialOf("system"), SerialOf("usb-nvme")}));

  command["BR_DISK_INDEX"] = 77;
  Send(1, command);
  const Json::Value none = Says(1);
  EXPECT_EQ(none["ERR_TYPE"], 2);
  EXPECT_EQ(none["DISK_INFO"]["TARGET_VOL_INFO_LIST"]["DISK_INDEX"], 255);
}

TEST_F(BackupFeature, CallsAPortableDriveLockedThatWaitsForItsPassword) {
  Macctl("drive usb-nvme mode=4 password=secret");
  modules->ScanDevices(false);
  Json::Value command;
  command["BR_DISK_INDEX"] = NumberOf("usb-nvme");
  command["BR_OPR_TYPE"] = 6;
  Send(1, command);
  EXPECT_EQ(Says(1)["DISK_INFO"]["TARGET_VOL_INFO_LIST"]["IS_DISK_LOCKED"], true);
}

TEST_F(BackupFeature, TellsWhatABackupWouldCopyNow) {
  const fs::path folder = MountPoint("Work") / "pictures";
  Write(folder / "a.jpg", "four");
  Write(folder / "b.txt", "and seven");
  const PATH_INFO store = Volume("Store");
  Json::Value home;
  home["BR_DISK_INDEX"] = NumberOf("sata");
  home["BR_OPR_TYPE"] = 0;

  // There is no target yet.
  Send(1, home);
  EXPECT_EQ(Says(1)["BACKUP_PREF"], Json::Value(Json::objectValue));
  Json::Value chosen;
  chosen["SRC_FOLDER_PATH"] = folder.string();
  Send(2, chosen);
  EXPECT_EQ(SizeOf(Says(2)["FOLDER_INFO"]), "13 in 2");

  Send(4, Chosen("sata", store, {{folder, "", ""}}));
  EXPECT_EQ(Says(3)["ERR_TYPE"], 0);
  EXPECT_EQ(Says(5)["ERR_TYPE"], 0);
  Write(folder / "c.mov", "more");
  Send(1, home);
  Json::Value now = Says(1);
  EXPECT_EQ(now["BACKUP_PREF"]["BACKUP_INFO"]["TARGET_VOL_INFO"]["VOL_GUID"], store.volGuid);
  ASSERT_EQ(now["FOLDER_INFO_FOR_HOME"].size(), 1);
  EXPECT_EQ(SizeOf(now["FOLDER_INFO_FOR_HOME"][0]), "4 in 1");
  Send(2, chosen);
  EXPECT_EQ(SizeOf(Says(2)["FOLDER_INFO"]), "4 in 1");

  // For each volume of the drive that has a choice of its own.
  home["BR_OPR_TYPE"] = 4;
  Send(1, home);
  now = Says(1);
  ASSERT_EQ(now["FOLDER_INFO_ALL_VOLUMES"].size(), 1);
  const Json::Value& volume = now["FOLDER_INFO_ALL_VOLUMES"][0];
  EXPECT_EQ(volume["VOL_DRIVE_LETTER"], store.path);
  EXPECT_EQ(SizeOf(volume["FOLDER_INFO_FOR_HOME"][0]), "4 in 1");
  EXPECT_EQ(now["MIME_TYPES_INFO_ALL_VOLUMES"][0]["MIME_TYPE"][0], 0);

  // Of a locked volume nothing can be told.
  Macctl("volume " + Volume("Work").path + " encrypted=1 locked=1");
  Send(2, chosen);
  const Json::Value locked = Says(2);
  EXPECT_EQ(locked["ERR_TYPE"], 13);
  EXPECT_EQ(locked["FOLDER_INFO"]["IS_SEL_FOLDER_VOL_LOCKED"], true);

  // The target has gone: another volume of the drive takes over, if it has taken backups before.
  Send(7, Chosen("sata", Volume("Photos"), {{folder, "", ""}}));
  EXPECT_EQ(Says(11)["ERR_TYPE"], 0);
  Diskutil({"unmount", Volume("Photos").path});
  home["BR_OPR_TYPE"] = 0;
  Send(1, home);
  EXPECT_EQ(Says(1)["BACKUP_PREF"]["BACKUP_INFO"]["TARGET_VOL_INFO"]["VOL_GUID"], store.volGuid);
}
