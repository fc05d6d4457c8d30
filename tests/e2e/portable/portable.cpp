// The owner of a portable drive plugs it in, and is asked for its password.

#include <gmock/gmock.h>

#include <map>
#include <set>

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/device_path.h"
#include "Dev/Foun/encoding.h"
#include "mac/machine/machine.h"
#include "mac/notifications.h"
#include "outside/talpack/packages.h"
#include "tests/support/portable_drive.h"
#include "tests/support/product.h"

namespace {

// Plugs portable drives into a simulated machine and out of it, and checks what the service
// announces and answers. Macctl and control change or read the machine, while Product carries
// requests to the service and hands out what it says; the tests hold one against the other. The
// machine gets the password as it is and the service gets it encoded, both from this constant, so
// that they fit. An arrival is told with type 14 for a locked drive and 25 for an open one, a
// departure with 12, and ERROR 1 stands for success.
constexpr char kPassword[] = "secret";

std::string Encoded(const std::string& password) {
  std::string text;
  tp_encoder::Base64Encode(text, tp_cipher::Encryption({password.begin(), password.end()}));
  return text;
}

Json::Value At(const std::string& path, const std::string& password) {
  Json::Value members;
  members["devPath"] = path;
  members["d"] = Encoded(password);
  return members;
}

// That the feature starts it.
std::optional<mac::Value> AwaitApplication() {
  const auto isStart = [](const mac::Value& record) { return record["arguments"].exists(); };
  return control::AwaitRecord("app", isStart, 1h);
}

class OwnersDrive : public testing::TestWithParam<std::string> {};

TEST_P(OwnersDrive, OpensForItsOwner) {
  const std::string drive = GetParam();
  Product product(Product::kAlone, {drive});
  for (const bool running : {false, true}) {
    SCOPED_TRACE(running ? "beside the application" : "without the application");
    Macctl("detach " + drive);
    // Taken here, so that the departure isn't left among what the service has yet to say.
    if (running) product.Says(12);
    Macctl("attach " + drive + " mode=4 password=" + kPassword);
    std::string path;
    if (running) {
      path = product.Says(14)["dev"]["path"].asString();
    } else {
      const auto start = AwaitApplication();
      ASSERT_TRUE(start);
      const std::string argument = (*start)["arguments"][0].asString();
      // The path stands between the first and the last semicolon: of "a;b;c" this leaves "b;c" and
      // the next line "b". Without a semicolon erase would throw.
      path = argument.substr(argument.find(';') + 1);
      path.erase(path.rfind(';'));
    }
    // 7 is the detail for a wrong password, on which IsRefused relies too. The drive must still
    // take the right one afterwards.
    EXPECT_EQ(product.Tell(At(path, "wrong"), 5)["DETAIL"], 7);
    product.Send("refresh");  // beside it
    // The answer may come before the volumes do, so they are waited for.
    EXPECT_EQ(product.Tell(At(path, kPassword), 5)["ERROR"], 1);
    while (VolumesOf(drive).empty()) std::this_thread::sleep_for(10ms);
  }
}

INSTANTIATE_TEST_SUITE_P(Of, OwnersDrive, testing::Values("usb-sata", "usb-nvme", "thunderbolt"),
                         DriveName);

// The application that asks for a password may stay open for days, and nothing waits for it.
TEST(LockedDrive, KeepsNobodyWaiting) {
  Product product(Product::kAlone, {"sata"});
  Macctl("attach usb-nvme mode=4");
  ASSERT_TRUE(AwaitApplication());

  product.Rescan();
  for (const std::string drive : {"usb-sata", "sd-card", "flash"}) {
    Macctl("attach " + drive);
    EXPECT_EQ(product.Says(25)["dev"]["sn"].asString().empty(), false) << drive;
  }
  EXPECT_TRUE(product.Ends());
  EXPECT_TRUE(mac::FindProgram("OrvendaTalveron"));
}

// Follows an enrolment to its end.
bool Enrols(Product& product, const Json::Value& drive) {
  for (;;) {
    // 1 and 2 mean that it is still going on, 3 that it has succeeded; whatever else counts as
    // failed. Command 7 must have begun it before.
    const int state = product.Tell(drive, 8)["fpState"].asInt();
    if (state != 1 && state != 2) return state == 3;
  }
}
Json::Value StateOf(Product& product, const Json::Value& drive) {
  return product.Tell(drive, 2)["Result"];
}

// Whether another password has taken the place of this one.
bool IsRefused(Product& product, const Json::Value& drive) {
  // Tries the old password in the way the drive allows: with 5, which unlocks, if it is locked, as
  // it may be after leaving and coming back, else with 24. Detail 7 says that the password is
  // wrong.
  const bool locked = StateOf(product, drive)["Mode"] == 4;
  return product.Tell(drive, locked ? 5 : 24)["DETAIL"] == 7;
}
// The last order to the reader was to remove one. The list of fingers may show it a while longer.
bool HasLostFinger(Product&, const Json::Value&) {
  std::string last;
  // Of the blocks that begin with B5F0 the last one counts, cut to its first 8 characters. A
  // removal that was followed by another such order gives false.
  for (const std::string& block : SentTo("usb-nvme-finger")) {
    if (block.rfind("B5F0", 0) == 0) last = block.substr(0, 8);
  }
  return last == "B5F00002";
}

struct Operation {
  const char* name;
  int command;
  const char* mode;  // of the drive before
  bool (*isDone)(Product&, const Json::Value& drive);
};
// The modes show in the checks: 2 is a drive without a password, 3 an open one that has one, 4 a
// locked one. After "set" both 3 and 4 will do, as the drive may have come back locked.
const Operation kOperations[] = {
    {"set", 4, "mode=2", [](auto&... at) { return StateOf(at...)["Mode"].asInt() > 2; }},
    {"change", 15, "mode=3", IsRefused},
    {"remove", 6, "mode=3", [](auto&... at) { return StateOf(at...)["Mode"] == 2; }},
    {"lock", 26, "mode=3", [](auto&... at) { return StateOf(at...)["Mode"] == 4; }},
    {"rename", 17, "mode=3", [](auto&... at) { return StateOf(at...)["MasterUserName"] == "Ada"; }},
    {"enrol", 7, "mode=3", Enrols},
    {"remove finger", 10, "mode=3", HasLostFinger},
};

// A drive refuses a command, or leaves there. What is said to be done is done all the same, and the
// next request is served. EVERY=1 tries each command in turn, which takes minutes.
class Trouble : public testing::TestWithParam<std::string> {
 protected:
  // One request has the members for the operations in the table: d is the password that the drive
  // knows, e the one to change to.
  Trouble() {
    drive["useIndex"] = true;
    drive["d"] = Encoded(kPassword);
    drive["e"] = Encoded("another");
    drive["name"] = "Ada";
    drive["fpIndex"] = 0;
    drive["diskIndex"] = 1;  // behind the system's
  }

  // False: the operation was over before.
  bool StrikesAt(int command, const Operation& operation) {
    // Puts the drive back to where the operation starts. The name is cleared so that an Ada from
    // an earlier round can't pass for a success.
    Macctl("drive " + kDrive + " " + operation.mode + " name= password=" + kPassword);
    // Removing needs a finger that is there. It is enrolled before the fault is set, so its
    // commands aren't counted.
    if (operation.command == 10) {
      product.Tell(drive, 7);
      EXPECT_TRUE(Enrols(product, drive));
    }
    // Lets as many commands pass as the number says and strikes the next: with 0 the first, with
    // 11 the twelfth.
    Macctl("fault " + GetParam() + " " + kDrive +
           " key=5 asc=0x24 skip=" + std::to_string(command));
    const Json::Value answer = product.Tell(drive, operation.command);
    // A fault that is still listed hasn't struck, which means that the operation needed fewer
    // commands.
    const bool struck = Macctl("show faults").size() == 0;
    Macctl("fault off");
    // The drive may have left with the fault. It has to be back and found again before its index
    // means it.
    if (DiskOf(kDrive).empty()) {
      Macctl("attach " + kDrive);
      product.Rescan();
    }
    EXPECT_EQ(product.Tell(drive, 2)["ERROR"], 1);
    // ERROR 4 admits the failure. With another answer the change must be found on the drive.
    EXPECT_TRUE(answer["ERROR"] == 4 || operation.isDone(product, drive)) << answer;
    return struck;
  }

  static inline const std::string kDrive = "usb-nvme-finger";
  Product product{Product::kBesideTheApplication, {kDrive}};
  Json::Value drive;
};

TEST_P(Trouble, IsNeverCalledSuccess) {
  const bool every = std::getenv("EVERY") != nullptr;
  for (const Operation& operation : kOperations) {
    // Without EVERY the loop runs once, with 11. With it the number goes up from 0 until a fault
    // no longer strikes.
    int command = every ? 0 : 11;
    do {
      SCOPED_TRACE(operation.name + (" at " + std::to_string(command)));
      if (!StrikesAt(command++, operation)) break;
    } while (every);
  }
}

INSTANTIATE_TEST_SUITE_P(With, Trouble, testing::Values("drive.scsi", "drive.gone"),
                         [](const auto& fault) { return fault.param.substr(6); });

// Nobody knows of them any more, but the reader has kept them.
TEST(Fingers, OfAnEnrolmentThatDiedWithTheServiceGoWithThePassword) {
  const std::string name = "usb-nvme-finger";
  Product product(Product::kBesideTheApplication, {name});
  control::Run({"drive", name, "mode=3", "password=" + std::string(kPassword)});
  Json::Value drive;
  drive["useIndex"] = true;
  drive["diskIndex"] = 1;  // behind the system's
  drive["fpIndex"] = 2;
  drive["d"] = Encoded(kPassword);
  const auto fingers = [&] { return Macctl("drive " + name)["fingers"].size(); };
  EXPECT_EQ(product.Tell(drive, 7)["ERROR"], 1);
  // Still under way, so the crash leaves a finger that belongs to no finished enrolment.
  EXPECT_EQ(product.Tell(drive, 8)["fpState"], 1);
  product.Crash();
  EXPECT_EQ(fingers(), 1u);
  EXPECT_EQ(product.Tell(drive, 6)["ERROR"], 1);
  EXPECT_EQ(fingers(), 0u);
}

// They are announced when it has ended, all of them.
TEST(PortableDrives, ThatArriveDuringARescanAreAnnounced) {
  Product product(Product::kBesideTheApplication, {"sata"});
  const std::set<std::string> open = {"usb-sata", "usb-nvme", "morvel", "zaphe"},
                              locked = {"usb-sata-legacy", "usb-nvme-finger"};
  product.Send("refresh");
  for (const std::string& drive : open) Macctl("attach " + drive + " mode=2");
  for (const std::string& drive : locked)
    Macctl("attach " + drive + " mode=4 area=7 password=" + kPassword);
  // Counted by type, as the order of arrival isn't settled: 14 for the 2 locked drives, 25 for the
  // 4 open ones. One told twice would push another out of the six that are read.
  std::map<int, int> announced;
  for (size_t i = 0; i < open.size() + locked.size(); ++i)
    ++announced[product.Says()["RESP_TYPE"].asInt()];
  EXPECT_EQ(announced, (std::map<int, int>{{14, 2}, {25, 4}}));
}

// Each arrival and each departure is told once.
TEST(ExternalDrives, ComeAndGoTogether) {
  const std::vector<std::string> drives = {"usb-sata", "usb-nvme", "thunderbolt",
                                           "sd-card",  "flash",    "sd-express"};
  Product product(Product::kBesideTheApplication, drives);
  const auto all = [&](std::string words) {
    for (const std::string& drive : drives) words += " " + drive;
    Macctl(words);
  };
  // The numbers of the disks that are told of next.
  const auto told = [&](int type) {
    // Compared without regard to order, but a disk that is told of twice stays in twice.
    std::multiset<std::string> disks;
    for (size_t i = 0; i < drives.size(); ++i) {
      const std::string path = product.Says(type)["dev"]["path"].asString();
      disks.insert("disk" + DevPathValue(path, "disk_num:").value_or(""));
    }
    return disks;
  };

  all("detach");
  // The drives were there from the start; this takes their departures out of the way of the first
  // round.
  told(12);
  for (int i = 0; i < 10; ++i) {
    SCOPED_TRACE(i);
    all("attach");
    std::multiset<std::string> disks;
    for (const std::string& drive : drives) disks.insert(DiskOf(drive));
    EXPECT_EQ(told(25), disks);
    all("detach");
    EXPECT_EQ(told(12), disks);
  }
}

// Any program may say so. Who consents, as for every card, would give his disk to all of them.
TEST(Administrator, IsntAskedForADiskThatAStrangerSaysHasCome) {
  Product product(Product::kBesideTheApplication, {"sata", "sd-card"});
  const size_t asked = Macctl("show prompts").size();
  // Makes the same claim in two ways, as a notification of the system and as an order to the
  // service. Neither may lead to a prompt.
  for (int disk = 0; disk < 6; ++disk) {
    if (DiskOf("sd-card") == "disk" + std::to_string(disk)) continue;
    const std::string text =
        "disk_num:" + std::to_string(disk) + ",product_name:usbstor#disk&ruz_idi";
    mac::NSDistributedNotificationCenter::defaultCenter().postNotificationName(
        "OrvendaDeviceConnected", text);
    Json::Value arrival;
    arrival["CMD_TYPE"] = 11;
    arrival["devpath"] = text;
    product.Order(arrival);
  }
  Macctl("attach flash");
  product.Says(25);  // those before it have been looked at
  EXPECT_EQ(Macctl("show prompts").size(), asked + 1);
}

// One user updates, erases or resets a portable drive. Another locks his own one meanwhile, and
// refreshes the list.
class Neighbours : public testing::Test {
 protected:
  enum Index { kMine = 1, kHis };  // behind the system's

  Neighbours() {
    Json::Value registration;
    for (const char* feature : {"RIRA", "SE", "PR"})
      registration["featMsgCallbacks"].append(product::FeatureId(feature));
    registration["uiMsgServerName"] = "TalUI";
    for (const char* command : {"registerName", "registerFeatCB"})
      product.Send(command, registration);
    // The same features are registered for a second listener, so that notices reach both, as the
    // end of the test checks.
    registration["uiMsgServerName"] = "TalCLI-1";
    product.Ask("registerFeatCB", registration);
    MakePackage(product.MakersServers().catalogue, "SAREA",
                {{"model", product::IdentityOf("usb-nvme").model}, {"version", "00010203"}});
  }
  ~Neighbours() override { application.endGroup(); }

  void Order(const char* feature, const Json::Value& command) {
    Json::Value params;
    params["GUID"] = product::FeatureId(feature);
    params["msg"] = JsonText(command);
    product.Send("featCMD", params);
  }
  static std::string SerialOf(const std::string& drive) {
    return Macctl("drive " + drive)["options"]["serial"].asString();
  }
  void Lock() {
    Json::Value lock;
    lock["CMD_TYPE"] = 26;
    lock["useIndex"] = true;
    lock["diskIndex"] = kHis;
    lock["d"] = Encoded(kPassword);
    Order("RIRA", lock);
  }

  // "12 <serial number>" for what is said of a drive; empty for an answer.
  static std::string NoticeIn(const Json::Value& said) {
    // Answers have no "dev", by which they are told from notices. isMember needs an object, hence
    // the check before it.
    if (!said.isObject() || !said.isMember("dev")) return "";
    return said["RESP_TYPE"].asString() + " " + said["dev"]["sn"].asString();
  }

  Product product{Product::kBesideTheApplication, {"usb-nvme", "usb-nvme-finger"}, "SE"};
  mac::NSTask application = DesktopApplication();  // one that hears
};

TEST_F(Neighbours, HearTheSameOfEachDrive) {
  Json::Value erase, reset;
  erase["SE_CMD_TYPE"] = 6;
  erase["SE_DISK_INDEX"] = kMine;
  erase["SE_DISK_REFORMAT"] = true;
  reset["PR_CMD_TYPE"] = 2;
  reset["PR_DISK_INDEX"] = kMine;
  reset["PR_DISK_REFORMAT"] = true;
  reset["PR_PSID"] = Macctl("drive usb-nvme")["options"]["psid"].asString();
  const std::string mine = SerialOf("usb-nvme"), his = SerialOf("usb-nvme-finger");
  const struct {
    const char *name, *mode;
    std::function<void()> start;
    // How many answers come beside the notices. Erase and reset go out as feature commands like
    // the lock, which makes two; the update takes another way, so one is left.
    int answers;
    std::vector<std::string> notices;  // that his has left, and mine is a new one
  } roads[] = {
      {"update",
       "mode=2 area=1",
       [] { Tell(R"({"to":"SVC","from":"TalCLI-1","cmd":"doUpdate_RIRA","param":"1"})"); },
       1,
       {"12 " + his}},
      {"erase", "mode=2", [&] { Order("SE", erase); }, 2, {"12 " + his}},
      {"reset",
       "mode=4 area=7 password=forgotten",
       [&] { Order("PR", reset); },
       2,
       {"12 " + his, "13 " + mine}},
  };
  std::vector<std::string> expected, heard;
  for (const auto& road : roads) {
    SCOPED_TRACE(road.name);
    Macctl("drive usb-nvme " + std::string(road.mode));
    // Each round locks his drive, so it is opened anew for the next.
    control::Run({"drive", "usb-nvme-finger", "mode=3", "password=" + std::string(kPassword)});
    product.Rescan();
    road.start();
    Lock();
    product.Send("refresh");
    expected.insert(expected.end(), road.notices.begin(), road.notices.end());
    for (size_t i = 0; i < road.answers + road.notices.size(); ++i) {
      const std::string notice = NoticeIn(product.Says());
      if (!notice.empty()) heard.push_back(notice);
    }
  }
  // Which notice comes first isn't settled, so their order is left open here.
  EXPECT_THAT(heard, testing::UnorderedElementsAreArray(expected));
  const auto heardByTheOther = [&] {
    std::vector<std::string> notices;
    for (const Json::Value& message : Heard("featCMD_Result")) {
      const std::string notice = NoticeIn(*ParseJson(message["param"]["msg"].asString()));
      if (!notice.empty()) notices.push_back(notice);
    }
    return notices;
  };
  // The other listener gets its messages at its own pace. Once it has as many, they must be the
  // same ones in the same order.
  Await([&] { return heardByTheOther().size() == heard.size(); });
  EXPECT_EQ(heardByTheOther(), heard);
}

}  // namespace
