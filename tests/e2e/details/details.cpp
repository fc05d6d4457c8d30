// Drive details through the service's port.

#include <map>

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/json_utility.h"
#include "tests/outside/drivelogic/volume_files.h"
#include "tests/support/log_records.h"
#include "tests/support/product.h"

namespace {

// Asks the service for drive details, clean-ups, totals and a change of name, and compares the
// answers with the modelled Mac. The fixture reads the details of its drives once at the start and
// keeps them by disk name, so tests have both the service's index and a state to compare later
// answers with. Texts such as volume names come as JSON arrays of bytes and are turned into
// strings here. A clean-up goes in two steps: a volume is listed, and then the listed items are
// purged.
std::string TextOf(const Json::Value& bytes) {
  std::vector<uint8_t> text;
  JsonUtility::MakeByteVectorFromJson(text, bytes);
  return {text.begin(), text.end()};
}

mac::StatFs Mounted(const std::string& device) {
  for (const mac::StatFs& volume : mac::getmntinfo()) {
    if (volume.f_mntfromname == "/dev/" + device) return volume;
  }
  // The test goes on with an empty record, so the comparisons that follow may fail as well.
  ADD_FAILURE() << device << " isn't mounted";
  return {};
}

// The user's.
fs::path TrashOn(const fs::path& volume) {
  // For a volume at /Volumes/Stick and the user 501 this gives /Volumes/Stick/.Trashes/501.
  return volume / ".Trashes" / std::to_string(mac::getuid());
}

class Details : public testing::Test {
 protected:
  explicit Details(const std::vector<std::string>& drives = {"system", "usb-nvme", "sd-card",
                                                             "flash"})
      : product_(Product::kBesideTheApplication, drives, "DD") {
    for (int i = 0; i < static_cast<int>(drives.size()); ++i) {
      const Json::Value details = DetailsOf(i);
      // The order in which the service numbers drives needn't be that of the list, so each index
      // is stored under the disk name that its own details give.
      byDisk_["disk" + details["PHYSICAL_NO"].asString()] = {i, details};
    }
  }

  // The type of the answer is passed separately because it can differ from that of the command:
  // type 8 is answered with 10, or with 9 when it is refused.
  Json::Value Ask(int type, Json::Value command, int answer) {
    command["DD_CMD_TYPE"] = type;
    product_.Order(command);
    return product_.Says(answer);
  }
  Json::Value DetailsOf(int index, bool anew = false) {
    Json::Value command;
    command["DD_DISK_INDEX"] = index;
    // Without this flag the service may answer from what it already knows; tests use both ways to
    // check that they agree.
    command["DD_NEED_UPDATE"] = anew;
    return Ask(1, command, 1)["BASIC_DISKINFO"];
  }
  Json::Value List(const std::string& volume) {
    Json::Value command;
    command["DD_DRIVE_LETTER"] = volume;
    return Ask(2, command, 2);
  }
  // All that has been listed.
  Json::Value Purge(const std::string& drive, const Json::Value& listed) {
    Json::Value command;
    // The drive has to be plugged in and known to the fixture: for an unknown name, the map would
    // insert an entry with index 0.
    command["DD_DISK_INDEX"] = byDisk_[DiskOf(drive)].index;
    for (const Json::Value& handler : listed["CLEAN_HANDLE_INFO_LIST"]) {
      Json::Value choice;
      choice["DEF_NAME"] = handler["DEF_NAME"];
      choice["IS_STATE_FLAG"] = true;
      command["CLEAN_SEL_INFO_LIST"].append(choice);
    }
    return Ask(3, command, 3);
  }

  struct Known {
    int index;
    Json::Value details;
  };
  Product product_;
  std::map<std::string, Known> byDisk_;
};

class AllDrives : public Details {
 protected:
  AllDrives()
      : Details({"system", "sata", "usb-sata", "usb-nvme", "thunderbolt", "sd-card", "flash",
                 "sd-express"}) {}
};

TEST_F(AllDrives, AreAsTheMacShowsThem) {
  const struct {
    const char* drive;
    int interface;
    bool isUsb;
    uint64_t sectors;
    std::vector<std::string> volumes;
  } kDrives[] = {
      {"system", 2, false, 500118192, {"disk1"}},
      {"sata", 1, false, 4194304, {"disk2s1", "disk2s3"}},
      {"usb-sata", 3, true, 16777216, {"disk3s1"}},
      {"usb-nvme", 4, true, 16777216, {"disk5"}},
      {"thunderbolt", 2, false, 16777216, {"disk6s2"}},
      {"sd-card", 5, true, 125042688, {"disk7s1", "disk7s2", "disk7s5", "disk7s6"}},
      {"flash", 6, true, 62533296, {"disk8s1"}},
      {"sd-express", 8, true, 250069680, {"disk9s1"}},
  };
  for (const auto& expected : kDrives) {
    SCOPED_TRACE(expected.drive);
    const Json::Value details = byDisk_[DiskOf(expected.drive)].details;
    const std::string model = product::IdentityOf(expected.drive).model;
    // The service may give a shorter model name than the drive has, so it only needs to be
    // contained in the full one.
    EXPECT_NE(model.find(details["MODEL"].asString()), std::string::npos) << details["MODEL"];
    EXPECT_EQ(details["INTERFACE_TYPE"], expected.interface);
    EXPECT_EQ(details["IS_USB"], expected.isUsb);
    // For "flash" that is 62533296 * 512 = 32017047552 bytes, give or take one sector.
    EXPECT_NEAR(details["CAPACITY"].asDouble(), expected.sectors * 512.0, 512);
    std::vector<std::string> volumes;
    for (const Json::Value& volume : details["PARTITION_VOLUME_MAP"]) {
      volumes.push_back(TextOf(volume["VOLUME_LETTER"]));
      // The search starts behind "disk", whose own "s" would be found otherwise. "disk7s1" has one
      // at position 5, but "disk5" has none and isn't looked up among the mounted volumes.
      if (volumes.back().find('s', 4) == std::string::npos) continue;  // a container
      const mac::StatFs mounted = Mounted(volumes.back());
      EXPECT_EQ(TextOf(volume["FILE_SYSTEM"]), mounted.f_fstypename);
      EXPECT_EQ(volume["TOTAL_SPACE"].asUInt64(), mounted.size);
      EXPECT_EQ(volume["FREE_SPACE"].asUInt64(), mounted.free);
    }
    EXPECT_EQ(volumes, expected.volumes);
  }
}

TEST_F(Details, ARenameTakesThePasswordAsTheApplicationScramblesIt) {
  const std::string password = "a password in the clear";
  // The drive gets its password in the clear; the command carries it encrypted and then encoded as
  // Base64, because the encrypted bytes aren't text.
  control::Run({"drive", "usb-nvme", "mode=3", "name=", "password=" + password});
  Json::Value command;
  command["DD_DISK_INDEX"] = byDisk_[DiskOf("usb-nvme")].index;
  command["name"] = "Ada";
  command["usePassword"] = true;
  std::string scrambled;
  tp_encoder::Base64Encode(scrambled, tp_cipher::Encryption({password.begin(), password.end()}));
  command["d"] = scrambled;
  EXPECT_EQ(Ask(8, command, 10)["ERR_TYPE"], 0);
  // The same command has to fail once the drive has another password, which shows that the service
  // really tries the one it is given.
  Macctl("drive usb-nvme mode=3 password=another");
  EXPECT_EQ(Ask(8, command, 10)["ERR_TYPE"], 1);

  // Cut down to eight bits, 258 would be 2 and -1 would be 255. A number that fits no drive has to
  // be refused, not turned into the index of another one.
  for (const Json::Value& noDrive : {Json::Value(), Json::Value(258), Json::Value(-1)}) {
    command["DD_DISK_INDEX"] = noDrive;
    EXPECT_EQ(Ask(8, command, 9)["ERR_TYPE"], Json::Value()) << noDrive;
  }
  for (const std::string& record : LogRecords()) {
    EXPECT_EQ(record.find(password), std::string::npos) << record;
  }
}

TEST_F(Details, CleanUpFreesWhatItHasListed) {
  for (const mac::StatFs& volume : mac::getmntinfo()) {
    if (volume.f_mntonname.rfind("/Volumes/", 0) == 0) {
      // One file of 1000 bytes goes to the trash of each volume under /Volumes, so bytes can be
      // converted into a number of files below: 3000 bytes are three files.
      MakeFile(TrashOn(volume.f_mntonname) / "file", 1000);
    }
  }
  const auto freeSpace = [](const Json::Value& details) {
    Json::UInt64 bytes = 0;
    for (const Json::Value& volume : details["PARTITION_VOLUME_MAP"]) {
      bytes += volume["FREE_SPACE"].asUInt64();
    }
    return bytes;
  };
  const std::map<std::string, int> kFiles = {{"system", 1}, {"usb-nvme", 3}, {"sd-card", 4}};
  for (const auto& [drive, files] : kFiles) {
    SCOPED_TRACE(drive);
    const Known& known = byDisk_[DiskOf(drive)];
    int found = 0;
    for (const Json::Value& volume : known.details["PARTITION_VOLUME_MAP"]) {
      // Each volume is purged before the next is listed, since a later listing makes an earlier
      // one invalid.
      const Json::Value listed = List(TextOf(volume["VOLUME_LETTER"]));
      Json::UInt64 bytes = 0;
      for (const Json::Value& handler : listed["CLEAN_HANDLE_INFO_LIST"]) {
        bytes += handler["BYTES_USED"].asUInt64();
      }
      const Json::Value purged = Purge(drive, listed);
      EXPECT_EQ(purged["ERR_TYPE"], 0);
      EXPECT_EQ(purged["TOTAL_GAINED_FREE_SPACE"].asUInt64(), bytes);
      found += static_cast<int>(bytes / 1000);
    }
    EXPECT_EQ(found, files);
    for (const bool anew : {false, true}) {
      // The gain has to show in both the details that the service remembers and those that it
      // reads anew.
      EXPECT_EQ(freeSpace(DetailsOf(known.index, anew)), freeSpace(known.details) + files * 1000);
    }
  }
}

TEST_F(Details, CleanUpStrikesNoOtherVolume) {
  const std::string stick = DiskOf("flash") + "s1";
  // The mount point is looked up at each call, because another stick is mounted there after the
  // last event.
  const auto fileOnStick = [&] { return TrashOn(MountPoint(stick)) / "file"; };
  const std::pair<const char*, std::function<void(const Json::Value&)>> kEvents[] = {
      {"another user lists another volume", [&](auto&) { List("disk1"); }},
      {"it has been carried out before", [&](auto& listed) { Purge("usb-nvme", listed); }},
      {"another stick gets the device name",
       [](auto&) {
         Macctl("detach flash");
         Macctl("attach flash2 like=flash");
       }},
  };
  for (const auto& [event, happens] : kEvents) {
    SCOPED_TRACE(event);
    MakeFile(fileOnStick(), 1000);
    const Json::Value listed = List(stick);
    happens(listed);
    // The event may have removed the file or exchanged the stick. Without a file in the trash, the
    // check at the end couldn't notice a wrong purge.
    MakeFile(fileOnStick(), 1000);
    const Json::Value purged = Purge("usb-nvme", listed);
    EXPECT_EQ(purged["ERR_TYPE"], 2);
    EXPECT_EQ(purged["TOTAL_GAINED_FREE_SPACE"], 0);
    EXPECT_TRUE(fs::exists(fileOnStick()));
  }
}

// The server hears of all drives, though telemetry must not disturb this feature.
TEST_F(Details, AnUninstallationDuringACleanUpIsReportedWhole) {
  const fs::path trash = TrashOn(MountPoint(DiskOf("flash") + "s1"));
  fs::create_directories(trash);
  // So many files keep the clean-up busy long enough for the service to be ended in the middle of
  // it.
  for (int i = 0; i < 100000; ++i) std::ofstream(trash / std::to_string(i));
  const Json::Value listed = List(DiskOf("flash") + "s1");
  Json::Value command;
  command["DD_CMD_TYPE"] = 3;
  command["DD_DISK_INDEX"] = byDisk_[DiskOf("flash")].index;
  for (const Json::Value& handler : listed["CLEAN_HANDLE_INFO_LIST"]) {
    command["CLEAN_SEL_INFO_LIST"].append(handler)["IS_STATE_FLAG"] = true;
  }

  // As the uninstaller does.
  const fs::path report = fs::path(Product::Libraries()) / "../../../DIDIRIROZ_EDI";
  ReplaceFile(report, "");
  const fs::path first = *fs::directory_iterator(trash);
  // Sent without waiting for the answer, which comes only when the clean-up is over. The first
  // file's disappearance then shows that it has begun.
  product_.Order(command);
  while (fs::exists(first)) std::this_thread::sleep_for(1ms);
  EXPECT_TRUE(product_.Ends());
  mac::NSTask reporter;
  reporter.launchPath = Product::Libraries() / "Tools/uninstallreport/bin/uninstallreport";
  ASSERT_TRUE(reporter.launch());
  EXPECT_EQ(StatusOf(reporter), 0);
  const Json::Value sent = ParseJson(control::Records("report").back()["body"].asString()).value();
  for (const auto& [disk, known] : byDisk_) {
    EXPECT_NE(sent["serialNumList"].asString().find(known.details["SERIAL"].asString()),
              std::string::npos)
        << sent;
  }
}

TEST_F(Details, TotalsComeWithTheNextDetails) {
  MakeFile(MountPoint(DiskOf("flash") + "s1") / "picture.png", 700);
  Json::Value command;
  for (const char* drive : {"system", "flash"}) {
    const Known& known = byDisk_[DiskOf(drive)];
    const auto shown = [&] {
      // These are read without asking for an update, so the totals have to be in the details that
      // the service keeps. After command 6 they are gone again.
      return DetailsOf(known.index)["PARTITION_VOLUME_MAP"][0]["CLASSIFY_INFO_LIST"];
    };
    const std::string volume = TextOf(known.details["PARTITION_VOLUME_MAP"][0]["VOLUME_LETTER"]);
    command["DD_DRIVE_LETTER"] = volume;
    EXPECT_EQ(Ask(5, command, 5)["DD_DRIVE_LETTER"], volume);
    const Json::Value result = product_.Says(6);
    EXPECT_EQ(result["ERR_TYPE"], 0);
    const Json::Value& totals = result["CLASSIFY_RESULT"]["CLASSIFY_INFO_LIST"];
    EXPECT_GE(totals[0]["TOTAL_FILES_SIZE"].asUInt(), 700u);
    EXPECT_EQ(shown(), totals);
    Ask(6, command, 7);
    EXPECT_EQ(shown(), Json::Value());
  }
  Macctl("detach flash");
  // The command still names the volume of "flash" from the last pass of the loop, which is no
  // longer there.
  Ask(5, command, 5);
  EXPECT_EQ(product_.Says(6)["ERR_TYPE"], 1);
}

TEST_F(Details, WithoutTheMakersLibraryFilesAreRefusedAlone) {
  // The removal returns false if there was no such file, so the test can't pass with a wrong name.
  // The restart is needed for the service to come up without the library.
  ASSERT_TRUE(fs::remove(Product::Libraries() / "libDRIVELOGIC.dylib"));
  product_.Restart();
  const int stick = byDisk_[DiskOf("flash")].index;
  Json::Value command;
  command["DD_DISK_INDEX"] = stick;
  command["DD_DRIVE_LETTER"] = DiskOf("flash") + "s1";
  for (const int type : {2, 3, 5, 6}) Ask(type, command, 9);
  EXPECT_EQ(DetailsOf(stick)["PARTITION_VOLUME_MAP"].size(), 1u);
}

}  // namespace
