// A user erases a portable drive, and has it formatted anew.

#include <gmock/gmock.h>

#include "Dev/Foun/ProductData/drives.h"
#include "mac/machine/machine.h"
#include "outside/talpack/packages.h"
#include "tests/support/disk_layouts.h"
#include "tests/support/product.h"

namespace {

// RESP_TYPE and ERR_TYPE of an answer.
using Result = std::pair<int, int>;
// Both numbers are compared. With 6 the drive is erased, and a 5 beside it says that the unit size
// is missing. 7 stands for an erase that failed, 5 for an order refused, 8 for a relink. A 6 in
// second place goes with a drive that has not come back.
const Result kErased{6, 0}, kWithoutUnitSize{6, 5}, kNotTried{7, 0}, kDriveRefused{7, 3},
    kNotFormatted{7, 4}, kNotBack{7, 6}, kRefused{5, 0}, kRelinked{8, 0}, kRelinkedAway{8, 6};

// These are compared with LayoutOf as whole strings. The two formatted ones differ just by /128K,
// which is there when the administrator grants and missing when he refuses.
constexpr char kVolumes[] = "msdos EFI 200, apfs{Work, Vault, Notes} 7990",
               kFormatted[] = "exfat NewVolume/128K 8190",
               kFormattedOnly[] = "exfat NewVolume 8190";

class SecureErase : public testing::Test {
 protected:
  // The indexes below follow this list, after 0 for the system's drive: sata is 1 and thunderbolt
  // 4. A drive put in between would shift those behind it.
  explicit SecureErase(const std::vector<std::string>& drives = {"sata", "usb-sata", "usb-nvme",
                                                                 "thunderbolt"})
      : product(Product::kBesideTheApplication, drives, "SE") {}

  // By which the service knows the drives: at first they are in the order of their disk numbers.
  enum Index { kSystem, kSata, kUsbSata, kUsbNvme, kThunderbolt };

  void Order(int drive, bool reformat, int type = 6) {
    Json::Value command;
    command["SE_CMD_TYPE"] = type;
    command["SE_DISK_INDEX"] = drive;
    command["SE_DISK_REFORMAT"] = reformat;
    product.Order(command);
  }
  // Takes the next answer, whichever order it belongs to. JsonCpp reads a missing member as 0, so
  // an answer without ERR_TYPE counts as error 0.
  Result Hears() {
    const Json::Value answer = product.Says();
    return {answer["RESP_TYPE"].asInt(), answer["ERR_TYPE"].asInt()};
  }
  Result Erase(int drive, bool reformat = false) {
    Order(drive, reformat);
    return Hears();
  }

  // What the diagnosis finds on the drive, without a rescan.
  bool HasUsableVolume(int drive) {
    // The question goes to DIS, whose answers need a registration of their own first. Its msg is
    // JSON inside a string: for kUsbNvme it is {"DISK_INDEX":3}.
    Json::Value registration, question;
    registration["uiMsgServerName"] = "TalCLI-1";
    registration["featMsgCallbacks"].append(product::FeatureId("DIS"));
    product.Ask("registerFeatCB", registration);
    question["GUID"] = product::FeatureId("DIS");
    question["msg"] = "{\"DISK_INDEX\":" + std::to_string(drive) + "}";
    product.Send("featCMD", question);
    return product.Says()["DISK_INFO"]["AVAIL_VOLUME"].asBool();
  }

  Result Relink(int drive) {
    Order(drive, false, 7);
    return Hears();
  }

  static void AwaitDeparture() {
    ASSERT_TRUE(Await([] { return DiskOf("usb-nvme").empty(); }));
  }
  // known must be counted before the order is sent. Counted later, it could include the awaited
  // prompt already, and the wait would run out.
  static void AwaitPrompt(size_t known) {
    ASSERT_TRUE(Await([&] { return Macctl("show prompts").size() > known; }));
  }

  Product product;
};

class InTrouble : public SecureErase {
 protected:
  InTrouble() : SecureErase({"usb-nvme"}) {}

  // With a single drive the index 1 is the portable one, so the names of Index don't fit in these
  // tests: kSata would be the same number.
  static constexpr int kDrive = 1;
};

}  // namespace

TEST_F(SecureErase, LeavesTheDriveAsItWasAskedFor) {
  const auto others = AllBut("usb-nvme");
  EXPECT_EQ(Erase(kUsbNvme), kErased);
  EXPECT_EQ(LayoutOf("usb-nvme"), "");
  EXPECT_FALSE(HasUsableVolume(kUsbNvme));
  // The first element names the tuple type, which the braces after it take. The second round
  // starts from the volume that the first has made.
  for (auto [answer, result, layout] :
       {std::tuple("grant", kErased, kFormatted), {"refuse", kWithoutUnitSize, kFormattedOnly}}) {
    Macctl(std::string("set prompt ") + answer);
    EXPECT_EQ(Erase(kUsbNvme, true), result);
    EXPECT_EQ(LayoutOf("usb-nvme"), layout);
    EXPECT_TRUE(HasUsableVolume(kUsbNvme));
    product.Rescan();  // it is still listed
  }
  EXPECT_EQ(AllBut("usb-nvme"), others);
}

// An administrator may take a day. What others order meanwhile isn't done then, but refused now.
TEST_F(SecureErase, NobodyWaitsForADialog) {
  const auto others = AllBut("usb-nvme");
  Macctl("set prompt hold");
  const size_t prompts = Macctl("show prompts").size();
  Order(kUsbNvme, true);
  AwaitPrompt(prompts);
  // Erase hears the refusal although it came second, because the held order has no answer yet. The
  // other drive is refused too: one open dialog blocks erases and relinks alike.
  EXPECT_EQ(Erase(kUsbNvme, true), kRefused);
  EXPECT_EQ(Erase(kUsbSata), kRefused);
  EXPECT_EQ(Relink(kUsbSata), kRefused);
  constexpr int kListUSBDisks = 3;
  Order(kUsbSata, false, kListUSBDisks);
  EXPECT_EQ(Hears(), Result(4, 0));
  Macctl("set prompt grant");
  EXPECT_EQ(Hears(), kErased);
  EXPECT_EQ(LayoutOf("usb-nvme"), kFormatted);
  EXPECT_EQ(AllBut("usb-nvme"), others);
}

// The order and its dialog would be lost.
TEST_F(SecureErase, IsNotReplacedUnderAnErase) {
  MakePackage(product.MakersServers().catalogue, "SE", {{"version", "99.0.0"}});
  product.Rescan();
  const auto update = [&] {
    Tell(R"({"to":"SVC","from":"TalCLI-1","cmd":"doUpdate_Feat","param":"SE"})");
    return product.Hears("doUpdate_Feat_Result")["result"];
  };
  Macctl("set prompt hold");
  const size_t prompts = Macctl("show prompts").size();
  Order(kUsbNvme, true);
  AwaitPrompt(prompts);
  EXPECT_EQ(update(), 2);
  Macctl("set prompt grant");
  EXPECT_EQ(Hears(), kErased);
  EXPECT_EQ(update(), 1);
  EXPECT_EQ(Relink(kUsbNvme), kRelinked);
}

// While it is away, another user pulls a drive and plugs in others, which get both disk numbers.
TEST_F(SecureErase, FormatsTheDriveUnderItsNewNumber) {
  const std::string number = DiskOf("usb-nvme");
  Macctl("fault relink.back usb-nvme seconds=10");
  Order(kUsbNvme, true);
  AwaitDeparture();
  Macctl("detach usb-sata");
  Ask("refresh");
  Macctl("attach image");
  Macctl("attach corestorage");
  // The test shows nothing unless another disk has taken the old number: only then would a format
  // by number hit the wrong drive.
  EXPECT_TRUE(DiskOf("image") == number || DiskOf("corestorage") == number);
  // Taken only now, since the detach and the attaches above change what AllBut gives.
  const auto others = AllBut("usb-nvme");
  EXPECT_EQ(Hears(), kErased);
  EXPECT_EQ(LayoutOf("usb-nvme"), kFormatted);
  EXPECT_NE(DiskOf("usb-nvme"), number);
  EXPECT_EQ(AllBut("usb-nvme"), others);
}

TEST_F(SecureErase, TellsWhatItHasNotDone) {
  const auto others = AllBut("usb-nvme");
  // int{} makes the pair hold plain numbers, so that the enumerators convert and 99, which is no
  // drive's index, fits too.
  for (auto [drive, result] : {std::pair(int{kSystem}, kNotTried),
                               {kSata, kNotTried},
                               {kUsbSata, kDriveRefused},
                               {kThunderbolt, kDriveRefused},
                               {99, kRefused}}) {
    EXPECT_EQ(Erase(drive), result) << drive;
  }
  // A missing index mustn't pass for 0, which is kSystem, nor 259 for 3, which is what remains of
  // it in one byte and is kUsbNvme.
  for (const char* bad : {"{}", R"({"SE_DISK_INDEX":255})", R"({"SE_DISK_INDEX":259})"}) {
    for (int command : {4, 6, 7}) {
      Json::Value request = *ParseJson(bad);
      request["SE_CMD_TYPE"] = command;
      product.Order(request);
      EXPECT_EQ(Hears(), kRefused) << command << bad;
    }
  }

  // The order matters: the first four faults leave the volumes in place, while the fifth empties
  // the drive, and the sixth starts from that. DeviceOfVolume is asked while Vault still exists.
  const std::tuple<std::string, Result, const char*> kFaults[] = {
      {"volume.unmount " + DeviceOfVolume("Vault"), kNotTried, kVolumes},  // somebody uses it
      {"drive.scsi usb-nvme match=EA5A80 key=5 asc=0x24", kDriveRefused, kVolumes},
      {"drive.scsi usb-nvme match=EB5A81 key=5 asc=0x24", kDriveRefused, kVolumes},
      {"drive.nvme usb-nvme match=80 type=0 code=2", kDriveRefused, kVolumes},
      // It has obeyed, but couldn't say so.
      {"drive.scsi usb-nvme match=EB5A82 key=5 asc=0x24", kDriveRefused, ""},
      // It stays on the bus, and the computer doesn't know yet what has become of it.
      {"drive.scsi usb-nvme match=E8 key=5 asc=0x24", kNotFormatted, ""},
  };
  for (const auto& [fault, result, layout] : kFaults) {
    Macctl("fault " + fault + " times=always");
    EXPECT_EQ(Erase(kUsbNvme, true), result) << fault;
    Macctl("fault off");
    EXPECT_EQ(LayoutOf("usb-nvme"), layout) << fault;
  }

  Macctl("detach usb-nvme");
  Macctl("attach usb-nvme mode=4 password=secret");
  product.Rescan();
  const auto shown = VolumesOf("usb-nvme");
  EXPECT_EQ(Erase(kUsbNvme, true), kDriveRefused) << "locked";
  EXPECT_EQ(VolumesOf("usb-nvme"), shown);
  EXPECT_EQ(AllBut("usb-nvme"), others);
}

// It is pulled at each step.
TEST_F(InTrouble, EndsTrulyWithoutTheDrive) {
  const auto others = AllBut("usb-nvme");
  const auto comesBack = [&] {
    Macctl("attach usb-nvme");
    product.Rescan();
  };
  Macctl("fault volume.unmount " + DeviceOfVolume("Vault") + " times=always");
  Order(kDrive, true);
  // Work comes before Vault on the drive, so a Work that isn't mounted shows that unmounting has
  // begun and is now held up by Vault. Nothing is erased yet, hence kNotTried.
  ASSERT_TRUE(
      Await([] { return LayoutOf("usb-nvme").find("Work (not mounted)") != std::string::npos; }));
  Macctl("detach usb-nvme");
  EXPECT_EQ(Hears(), kNotTried);
  Macctl("fault off");
  comesBack();
  for (const char* phase : {"EA5A80", "EB5A81", "EB5A82"}) {
    Macctl(std::string("fault drive.gone usb-nvme match=") + phase);
    EXPECT_EQ(Erase(kDrive, true), kDriveRefused) << phase;
    comesBack();
  }

  Macctl("fault relink.back usb-nvme seconds=10");
  Order(kDrive, true);
  AwaitDeparture();
  Macctl("detach usb-nvme");
  EXPECT_EQ(Hears(), kNotBack);
  comesBack();

  Macctl("set prompt hold");
  const size_t prompts = Macctl("show prompts").size();
  Order(kDrive, true);
  AwaitPrompt(prompts);
  Macctl("detach usb-nvme");
  Macctl("set prompt grant");
  // The volume was already made when the dialog opened, so the lost drive costs just the unit
  // size, and the answer has the 6 of an erase that was done.
  EXPECT_EQ(Hears(), kWithoutUnitSize);
  EXPECT_EQ(AllBut("usb-nvme"), others);

  // Nobody takes the next portable drive for this one.
  Json::Value registration;
  registration["uiMsgServerName"] = "TalCLI-1";
  registration["featMsgCallbacks"].append(product::FeatureId("RIRA"));
  product.Ask("registerFeatCB", registration);
  Macctl("attach usb-nvme-finger mode=4 password=secret");
  EXPECT_EQ(product.Says(14)["dev"]["path"].asString().empty(), false);
}

TEST_F(InTrouble, RelinkTearsNothing) {
  const std::string layout = LayoutOf("usb-nvme"), number = DiskOf("usb-nvme");
  Macctl("fault volume.unmount " + DeviceOfVolume("Vault") + " times=always");
  EXPECT_EQ(Relink(kDrive), kRefused) << "a file is open";
  EXPECT_EQ(LayoutOf("usb-nvme"), layout);
  Macctl("fault off");

  Macctl("drive usb-nvme area=7");
  MakePackage(product.MakersServers().catalogue, "SAREA",
              {{"model", product::IdentityOf("usb-nvme").model}, {"version", "00010203"}});
  product.Rescan();
  Macctl("fault drive.slow usb-nvme skip=30 seconds=20");  // while it is written
  Tell(R"({"to":"SVC","from":"TalCLI-1","cmd":"doUpdate_RIRA","param":"1"})");
  // A fault leaves the list once it has struck. An empty list thus means that the slow write has
  // begun, and the relink falls into its 20 seconds.
  ASSERT_TRUE(Await([] { return Macctl("show faults").size() == 0; }));
  EXPECT_EQ(Relink(kDrive), kRefused) << "it is being updated";
  EXPECT_EQ(product.Hears("doUpdate_FW_Result")["result"][0], 1);

  EXPECT_EQ(Relink(kDrive), kRelinked);
  EXPECT_EQ(LayoutOf("usb-nvme"), layout);
  Macctl("fault relink.back usb-nvme seconds=10");
  Order(kDrive, false, 7);
  AwaitDeparture();
  Macctl("detach usb-nvme");
  EXPECT_EQ(Hears(), kRelinkedAway);
  EXPECT_EQ(Relink(kDrive), kRefused) << "it isn't there";
}

// The service is killed at each step.
TEST_F(InTrouble, CanBeRepeatedAfterACrash) {
  const auto others = AllBut("usb-nvme");
  // Each pair sets up a delay and then waits until the erase has reached it: first a command to
  // the drive, then its absence, lastly the dialog.
  const std::pair<const char*, std::function<void()>> kSteps[] = {
      {"fault drive.slow usb-nvme match=EB5A81 seconds=20",
       [] { ASSERT_TRUE(Await([] { return Macctl("show faults").size() == 0; })); }},
      {"fault relink.back usb-nvme seconds=10", AwaitDeparture},
      {"set prompt hold", [known = Macctl("show prompts").size()] { AwaitPrompt(known); }},
  };
  for (const auto& [setUp, await] : kSteps) {
    Macctl(setUp);
    Order(kDrive, true);
    await();
    product.Crash([] {
      // The repeated erase needs a prompt that is granted at once and a drive that is back. In the
      // second step it is still away for some seconds.
      Macctl("set prompt grant");
      ASSERT_TRUE(Await([] { return !DiskOf("usb-nvme").empty(); }));
    });
    EXPECT_EQ(Erase(kDrive, true), kErased) << setUp;
    EXPECT_EQ(LayoutOf("usb-nvme"), kFormatted) << setUp;
  }
  EXPECT_EQ(AllBut("usb-nvme"), others);
}
