// Whoever uses the Mac: his home lies on a portable drive, and he has no administrator's rights.

#include <gmock/gmock.h>

#include "Dev/App/BR/BRC/br_common.h"
#include "Dev/CPL/disk.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/whole_file.h"
#include "mac/registry.h"
#include "outside/talpack/packages.h"
#include "tests/support/disk_layouts.h"
#include "tests/support/product.h"

namespace {

// Takes the service through updates, a backup with its restore, and an erasure while the password
// prompt refuses. The fixture's product stands before the constructor's body runs, so the refusal
// and the registration for SE answers come after it has been set up and before a test begins.
// Tests look up a drive's index by its disk number, send a command with it and take the answers in
// the order in which they are due.
class Anybody : public testing::Test {
 protected:
  Anybody() {
    Macctl("set prompt refuse");
    Json::Value registration;
    registration["uiMsgServerName"] = "TalCLI-1";
    registration["featMsgCallbacks"].append(product::FeatureId("SE"));
    product.Ask("registerFeatCB", registration);
  }

  unsigned IndexOf(const std::string& drive) {
    // The service's index is not the disk number, so the policy is asked for anew and searched: a
    // phyNumber of 3 is compared as "disk3" with what DiskOf gives.
    product.Send("givePolicy");
    const Json::Value policy = product.Hears("thisIsPolicy")["param"];
    for (const Json::Value& device : policy["deviceInfo"]) {
      if ("disk" + device["phyNumber"].asString() == DiskOf(drive)) return device["index"].asUInt();
    }
    throw std::runtime_error("not found: " + drive);
  }

  // The answer of this type to a command for backups.
  Json::Value BackUp(int type, Json::Value command, int answer) {
    // The command is a copy, so the type and index set here don't reach the caller's object, which
    // can go on to the next order.
    command["BR_CMD_TYPE"] = type;
    command["BR_DISK_INDEX"] = IndexOf("sata");
    product.Order(command);
    return product.Says(answer);
  }

  int Erase(const std::string& drive) {
    Json::Value command, params;
    command["SE_CMD_TYPE"] = 6;
    command["SE_DISK_INDEX"] = IndexOf(drive);
    command["SE_DISK_REFORMAT"] = true;
    params["GUID"] = product::FeatureId("SE");
    // The command travels as text within the message, beside the GUID of the feature that it is
    // for.
    params["msg"] = JsonText(command);
    product.Send("featCMD", params);
    return product.Says()["RESP_TYPE"].asInt();
  }

  static constexpr char kHome[] = "usb-nvme";
  Product product{Product::kBesideTheApplication, {"sata", kHome, "usb-nvme-finger"}, "BR", "Work"};
  const fs::path home = fs::path(*mac::UserDirectory(mac::Directory::kLibrary)).parent_path();
};

}  // namespace

TEST_F(Anybody, GetsUpdates) {
  MakePackage(product.MakersServers().catalogue, "HOME", {{"version", "99.0.0"}});
  product.Rescan();
  Ask("doUpdate_Feat", R"("param":"HOME")");
  EXPECT_EQ(product.Hears("doUpdate_Feat_Result")["result"], 1);
}

TEST_F(Anybody, GetsHisFilesBack) {
  const Owned<ICPLManager> platform(CreateNew_CPL_Manager());
  PATH_INFO store{DeviceOfVolume("Store"), "", ""};
  Make<ICPLDisk>(*platform)->GetVolumeGUIDFromDriveLetter(store.path, store.volGuid);
  const fs::path letter = home / "Documents/l\u00E9ttre";
  fs::create_directories(letter.parent_path());
  ASSERT_TRUE(ReplaceFile(letter, "first"));

  BRCommon::BACKUP_PREF chosen;
  chosen.method = BACKUP_METHOD_AUTO;
  chosen.frequency = BACKUP_FREQUENCY_WEEKLY;
  chosen.backupInfo = {{{MIME_ALL}, {{letter.parent_path(), "", ""}}}, store};
  EXPECT_EQ(BackUp(5, chosen.MakeJson(), 3)["ERR_TYPE"], 0);
  EXPECT_EQ(product.Says(6)["ERR_TYPE"], 0);

  fs::remove(letter);
  Json::Value command;
  command["RESTORE_DISK_INDEX"] = IndexOf(kHome);
  const Json::Value list = BackUp(10, command, 15);
  // A disk name such as "disk2" gives the number 2 here; the indexes above are the service's own.
  command["PHYSICAL_DRIVE_NUMBER"] = std::stoi(DiskOf("sata").substr(4));
  command["RESTORE_INFO"] = list["RESTORE_INFO"];
  command["RESTORE_MOD_FILE_INFO"] = list["RESTORE_MOD_FILE_INFO"];
  EXPECT_EQ(BackUp(11, command, 16)["ERR_TYPE"], 0);
  EXPECT_EQ(product.Says(17)["ERR_TYPE"], 0);
  EXPECT_EQ(ReadWholeFile(letter), "first");
}

TEST_F(Anybody, ErasesAnotherDriveButNeverHisOwn) {
  constexpr int kErased = 6, kNotErased = 7;
  // Taken before both orders, so the last comparison also covers the refused erasure of his own
  // drive.
  const auto others = AllBut("usb-nvme-finger");
  EXPECT_EQ(Erase(kHome), kNotErased);
  EXPECT_EQ(Erase("usb-nvme-finger"), kErased);
  EXPECT_EQ(LayoutOf("usb-nvme-finger"), "exfat NewVolume 8190");
  EXPECT_EQ(AllBut("usb-nvme-finger"), others);
}

// What was written to it works once he has plugged it in anew.
TEST_F(Anybody, UpdatesHisOwnDriveWhichStays) {
  const auto drive = [] {
    return mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(DiskOf(kHome)));
  };
  MakePackage(product.MakersServers().catalogue, "SAREA",
              {{"model", product::IdentityOf(kHome).model}, {"version", "00010203"}});
  Macctl("drive " + std::string(kHome) + " area=7");
  product.Rescan();
  // The same service object before and after the update means that the drive hasn't gone away and
  // come back in between, which would pull his home from under him.
  const mac::io_service_t before = drive();
  Json::Value request;
  request["to"] = "SVC";
  request["from"] = "TalCLI-1";
  request["cmd"] = "doUpdate_RIRA";
  request["param"] = std::to_string(IndexOf(kHome));
  Tell(JsonText(request));
  EXPECT_EQ(product.Hears("doUpdate_FW_Result")["result"][0], 1);
  EXPECT_EQ(drive(), before);
}
