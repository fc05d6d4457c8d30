// What the owner of a portable drive asks for, and what is answered.

#include "feature.h"
#include "tests/support/disk_layouts.h"
#include "tests/support/users.h"

namespace {

// Plays the owner of a portable drive, who sends JSON commands to the feature and checks the ERROR
// and DETAIL of each answer. The fixture attaches the drive, scans, and keeps its number in the
// list; OnDisk and With build the commands around that number. After a command has changed the
// drive, the tests read its Mode again: 2 without a password, 3 with one and unlocked, 4 locked, 1
// after a reset by psid. A number holds only until the next scan, so a drive that leaves the bus
// has to be looked up again.
Json::Value With(Json::Value members, const char* name, const Json::Value& value) {
  members[name] = value;
  return members;
}

class Owner : public Feature, public testing::Test {
 protected:
  // The scan has to come before NumberOf, which looks the drive up in the list that the scan
  // fills.
  Owner() : Feature({"sata", kDrive}) {
    StartDesktopApplication();
    Rescan();
    disk = NumberOf(kDrive);
  }

  // With the drive that was relinked or pulled.
  void Return() {
    // A drive that came back by itself has a disk already and is not attached a second time.
    if (DiskOf(kDrive).empty()) Macctl("attach " + kDrive);
    Rescan();
    disk = NumberOf(kDrive);
  }
  // Sent without a password, so the state can be read from a locked drive too.
  Json::Value State() { return Ask(Command(2, OnDisk(disk)))["Result"]; }

  static inline const std::string kDrive = "usb-nvme-finger";
  unsigned disk = 0;
};

TEST_F(Owner, SetsChangesAndRemovesThePassword) {
  const Json::Value mine = OnDisk(disk, kPassword), wrong = OnDisk(disk, "wrong");
  const std::string next = "another one";
  EXPECT_EQ(State()["Mode"], 2);
  // Command 16 sets the name only while the drive has no password. Once it has one, 16 is refused
  // with 11 although `mine` carries the right password, and 17 is the command that renames.
  EXPECT_EQ(Result(Command(16, With(mine, "name", "Ada"))), Done);
  EXPECT_EQ(Result(Command(4, mine)), Done);
  EXPECT_EQ(Result(Command(4, mine)), Failed(11)) << "it has one";
  EXPECT_EQ(Result(Command(16, With(mine, "name", "Bea"))), Failed(11)) << "it wants the password";
  EXPECT_EQ(State()["MasterUserName"], "Ada");
  EXPECT_EQ(Result(Command(17, With(mine, "name", "Bea"))), Done);
  EXPECT_EQ(State()["MasterUserName"], "Bea");
  EXPECT_EQ(Result(Command(24, wrong)), Failed(7));
  EXPECT_EQ(Result(Command(24, mine)), Done);
  // `d` holds the present password and `e` the next one. A wrong present password gives 14 here,
  // not the 7 that the other commands in this test give.
  EXPECT_EQ(Result(Command(15, With(wrong, "e", Encoded(next)))), Failed(14));
  EXPECT_EQ(Result(Command(15, With(mine, "e", Encoded(next)))), Done);
  // The old password has to fail now, which shows that command 15 really replaced it.
  EXPECT_EQ(Result(Command(6, mine)), Failed(7));
  EXPECT_EQ(Result(Command(6, OnDisk(disk, next))), Done);
  EXPECT_EQ(State()["Mode"], 2);
}

TEST_F(Owner, LocksAndUnlocksTheDrive) {
  EXPECT_EQ(Result(Command(4, OnDisk(disk, kPassword))), Done);
  EXPECT_EQ(Result(Command(26, OnDisk(disk, "wrong"))), Failed(7));
  EXPECT_EQ(Result(Command(26, OnDisk(disk, kPassword))), Done);
  // Locking makes the drive leave the bus for a while, so its state is read only after a pause and
  // a new scan.
  mac::Sleep(std::chrono::seconds(3));
  Return();
  EXPECT_EQ(State()["Mode"], 4);
  EXPECT_EQ(Result(Command(5, OnDisk(disk, "wrong"))), Failed(7));
  EXPECT_EQ(Result(Command(5, OnDisk(disk, kPassword))), Done);
  mac::Sleep(std::chrono::seconds(3));
  Return();
  EXPECT_EQ(State()["Mode"], 3);
}

TEST_F(Owner, EnrolsNamesAndRemovesFingerprints) {
  const Json::Value mine = OnDisk(disk, kPassword), third = With(mine, "fpIndex", 2);
  // The command does carry a password, but the drive has none set yet, and that is what counts.
  EXPECT_EQ(Result(Command(7, third)), Failed(11)) << "without a password";
  EXPECT_EQ(Result(Command(4, mine)), Done);
  EXPECT_EQ(Result(Command(7, third)), Done);
  std::vector<int> states;
  // Command 7 only starts the enrolment. Command 8 is asked again and again until it reports 3,
  // and the whole sequence of states is compared, not just the last.
  while (states.empty() || states.back() != 3)
    states.push_back(Ask(Command(8, mine))["fpState"].asInt());
  EXPECT_THAT(states, testing::ElementsAre(1, 1, 2, 1, 3));
  EXPECT_EQ(Result(Command(9, mine)), Done);

  // One text for each slot: its name, then + if enabled or - if not. An empty slot is therefore
  // just "-", and index 2 shows up as the third entry.
  const auto names = [&] {
    std::vector<std::string> all;
    // Kept in a variable because the loop runs over a reference into it; a temporary could be gone
    // before the first round.
    const Json::Value state = State();
    for (const Json::Value& slot : state["Fingerprints"])
      all.push_back(slot["Name"].asString() + (slot["Enabled"].asBool() ? "+" : "-"));
    return all;
  };
  EXPECT_THAT(names(), testing::ElementsAre("-", "-", "Fingerprint3+", "-"));
  EXPECT_EQ(Result(Command(21, With(third, "name", "Thumb"))), Done);
  EXPECT_THAT(names(), testing::ElementsAre("-", "-", "Thumb+", "-"));
  // Index 127 is none of the four slots, yet the fingerprint in slot 2 is gone afterwards: it
  // stands for all of them.
  EXPECT_EQ(Result(Command(10, With(mine, "fpIndex", 127))), Done);
  EXPECT_THAT(names(), testing::ElementsAre("-", "-", "-", "-"));
}

TEST_F(Owner, MakesTheDriveNewAgainWithItsPsid) {
  const std::string psid = Macctl("drive " + kDrive)["options"]["psid"].asString();
  EXPECT_EQ(Result(Command(4, OnDisk(disk, kPassword))), Done);
  EXPECT_EQ(Result(Command(23, With(OnDisk(disk), "psid", "wrong"))), Failed(17));
  // The psid is enough, no password is sent. The drive ends in mode 1, not in the 2 with which it
  // started.
  EXPECT_EQ(Result(Command(23, With(OnDisk(disk), "psid", psid))), Done);
  EXPECT_EQ(State()["Mode"], 1);
}

TEST_F(Owner, KeepsTheDriveThatHeWorksFrom) {
  Macctl("attach usb-nvme");
  const std::string psid = Macctl("drive usb-nvme")["options"]["psid"].asString();
  Rescan();
  const AnyUser user("Work");
  // The psid is right, so the refusal comes from the drive being in use. Its detail is the same 2
  // as for a number that is not in the list.
  EXPECT_EQ(Result(Command(23, With(OnDisk(NumberOf("usb-nvme")), "psid", psid))), Failed(2));
}

// What he saves on a volume that is no more would be lost.
TEST_F(Owner, EmptiesNoDriveOnWhichFilesAreOpen) {
  Macctl("attach usb-nvme");
  const std::string psid = Macctl("drive usb-nvme")["options"]["psid"].asString();
  const std::string layout = LayoutOf("usb-nvme");
  Rescan();
  const Json::Value reset = Command(23, With(OnDisk(NumberOf("usb-nvme")), "psid", psid));
  // The fault lasts for every attempt, so trying again does not help the command.
  Macctl("fault volume.unmount " + DeviceOfVolume("Vault") + " times=always");
  EXPECT_EQ(Result(reset), Failed(8));
  EXPECT_EQ(LayoutOf("usb-nvme"), layout) << "all volumes are mounted again";
  Macctl("fault off");
  // The very same command now succeeds, so only the volume that could not be unmounted had stopped
  // it.
  EXPECT_EQ(Result(reset), Done);
}

// A drive that has been announced is also known by its path, in letters of any kind.
TEST_F(Owner, NamesTheDriveByItsPath) {
  // The arrival yields two messages, first to the service and then to the interfaces. Both must be
  // taken from the queue before a command is asked, since Ask expects the next message to be its
  // answer.
  Arrives("usb-nvme");
  Next(Message::kService);
  Next(Message::kInterfaces);
  const std::string path = TextOf("usb-nvme");
  const auto at = [](const std::string& text) {
    return With(With({}, "devPath", text), "d", Encoded(kPassword));
  };
  EXPECT_EQ(Result(Command(4, at(tp_strutils::UpperCase(path)))), Done);
  EXPECT_EQ(Ask(Command(2, at(path)))["Result"]["Mode"], 3);
  EXPECT_EQ(Result(Command(26, at(path))), Done);
  // An unknown path gives 3, where an unknown number gives 2.
  for (const int command : {2, 4, 5, 26, 17, 7, 8, 9, 10, 21, 16})
    EXPECT_EQ(Result(Command(command, at("elsewhere"))), Failed(3)) << command;
}

TEST_F(Owner, IsToldOfCommandsThatCannotBeRead) {
  for (const int command : {2, 4, 5, 6, 7, 8, 9, 10, 15, 16, 17, 21, 23, 24, 26}) {
    // A number of the wrong type makes the command invalid, while a well-formed number without a
    // drive is a refusal with 2.
    EXPECT_EQ(Result(Command(command, With(OnDisk(disk), "diskIndex", "one"))), Invalid) << command;
    EXPECT_EQ(Result(Command(command, OnDisk(99))), Failed(2)) << command;
  }
  // These have no answer. The first command gives one of its own, not another's once more.
  Ask(Command(2, OnDisk(disk)));
  // Sent without waiting. Were one of them answered after all, Result would take that message for
  // the answer to command 1 and fail on its RESP_TYPE.
  for (const int command : {0, 3, 11, 12, 13, 18, 19, 20, 22, 25, 27, -1}) Send(Command(command));
  EXPECT_EQ(Result(Command(1)), Done);
}

TEST_F(Owner, FindsNoSecretInTheLog) {
  const std::string psid = Macctl("drive " + kDrive)["options"]["psid"].asString();
  // The results do not matter here, and some commands may be refused; refusals must not write
  // secrets to the log either.
  for (const int command : {4, 5, 6, 15, 17, 23, 24, 26})
    Result(
        Command(command, With(With(OnDisk(disk, kPassword), "psid", psid), "e", Encoded("new"))));
  const std::vector<std::string> log = LogRecords();
  // Without this check an empty log would pass the search below.
  EXPECT_THAT(log, testing::Contains(
                       "3 PORTFEAT ProcessCmdImp_SetPassword: Set password requested [DISK 2]"));
  for (const std::string& record : log)
    for (const std::string& secret : {std::string(kPassword), Encoded(kPassword), psid})
      EXPECT_EQ(record.find(secret), std::string::npos) << record;
}

}  // namespace
