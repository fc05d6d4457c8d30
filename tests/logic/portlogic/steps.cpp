// What each operation answers and logs when one of its steps fails, and in which modes it is
// offered at all.

#include <algorithm>
#include <fstream>
#include <functional>

#include "Dev/Foun/filesystem.h"
#include "owner.h"
#include "played_drive.h"
#include "tests/support/users.h"

namespace {

namespace fs = ghc::filesystem;
using testing::Contains;
using testing::Not;

struct Failing {
  std::string step;
  int result;
  std::string logged;  // empty: nothing
};

struct Operation {
  const char* name;
  std::string modes;  // empty: it doesn't ask for the drive's status
  std::function<int(IPSSD&, unsigned char)> run;
  std::vector<Failing> steps;
  const char* initFailure = "Failed Init";
};

std::wstring AreaOfThreeMiB() {
  const std::string path = std::getenv("MAC_MACHINE") + std::string("/area.img");
  std::string area(kImageSize, 'V');
  area += std::string("V\0\0\0\7\0\0V", 8) + std::string(258, 'V');  // version 7
  std::ofstream(path, std::ios::binary) << area;
  return tp_strutils::UTF8ToWide(path);
}

constexpr char kToInit[] = "Failed to init";
const unsigned char kImage[70000] = {};

const Operation kOperations[] = {
    {"GetState",
     "01234",
     [](IPSSD& logic, unsigned char disk) {
       IPSSD::Status status;
       bool hasFingerprints = false;
       return logic.GetState(disk, status, hasFingerprints);
     },
     {}},
    {"SetPassword",
     "2",
     [](IPSSD& logic, unsigned char disk) { return logic.SetPassword(disk, "p"); },
     {{"SetPassword", 13, "Failed to set password"}}},
    {"Unlock",
     "4",
     [](IPSSD& logic, unsigned char disk) { return logic.Unlock(disk, "p"); },
     {{"ValidatePassword", 7, ""},
      {"Unlock", 9, "Failed to unlock"},
      {"Relink", 10, "Failed to relink"}},
     kToInit},
    {"Lock",
     "3",
     [](IPSSD& logic, unsigned char disk) { return logic.Lock(disk, "p"); },
     {{"ValidatePassword", 7, ""},
      {"Lock", 37, "Failed to lock"},
      {"Relink", 10, "Failed to relink"}},
     kToInit},
    {"RemovePassword",
     "3",
     [](IPSSD& logic, unsigned char disk) { return logic.RemovePassword(disk, "p"); },
     {{"ValidatePassword", 7, ""}, {"DeletePassword", 12, "Failed to delete password"}}},
    {"ChangePassword",
     "3",
     [](IPSSD& logic, unsigned char disk) { return logic.ChangePassword(disk, "old", "new"); },
     {{"ChangePassword old new", 14, "Failed to change password"}}},
    {"ValidatePassword",
     "3",
     [](IPSSD& logic, unsigned char disk) { return logic.ValidatePassword(disk, "p"); },
     {{"ValidatePassword", 7, ""}},
     kToInit},
    {"FP_EnrollStart",
     "3",
     [](IPSSD& logic, unsigned char disk) { return logic.FP_EnrollStart(disk, 1); },
     {{"BeginToEnrollFingerprint", 18, "Failed to enroll the fingerprint"}}},
    {"FP_EnrollState",
     "",
     [](IPSSD& logic, unsigned char disk) {
       auto state = IPSSD::eFpState_NoChange;
       return logic.FP_EnrollState(disk, state);
     },
     {{"GetFingerprintEnrollStatus", 19, "Failed to get enroll state"}}},
    {"FP_EnrollCancel",
     "3",
     [](IPSSD& logic, unsigned char disk) { return logic.FP_EnrollCancel(disk); },
     {{"CancelToEnrollFingerprint", 20, "Failed to cancel the enroll"}}},
    {"FP_Remove",
     "3",
     [](IPSSD& logic, unsigned char disk) { return logic.FP_Remove(disk, 127); },
     {{"RemoveFingerprint 1", 21, "Failed to remove the fingerprint"}}},
    {"FP_SetName",
     "3",
     [](IPSSD& logic, unsigned char disk) {
       std::string name = "Thumb";
       return logic.FP_SetName(disk, 2, name);
     },
     {{"SetFingerprintInfo 2Thumb", 22, "Failed to set name of fingerprint"}}},
    {"SetMasterName",
     "12",
     [](IPSSD& logic, unsigned char disk) { return logic.SetMasterName(disk, "Ada"); },
     {{"SetMasterUserNameWithoutPassword", 15, "Failed to set name"}}},
    {"SetMasterName",
     "13",
     [](IPSSD& logic, unsigned char disk) { return logic.SetMasterName(disk, "Bea", "p"); },
     {{"SetMasterUserName", 15, "Failed to set name"}}},
    {"Update_SArea",
     "12",
     [](IPSSD& logic, unsigned char disk) { return logic.Update_SArea(disk, AreaOfThreeMiB()); },
     {{"ShadowAreaBegin", 30, "Failed to begin the write SArea"},
      {"ShadowAreaWrite 65536", 31, "Failed to write image, offset: 65536"},
      {"ShadowAreaEnd", 32, "Failed to end"},
      {"ShadowAreaVerify", 33, "Failed to verify the image"},
      {"ShadowAreaFinish", 34, "Failed to finish the updating image"}}},
    {"Update_FW",
     "12",
     [](IPSSD& logic, unsigned char disk) { return logic.Update_FW(disk, kImage, sizeof kImage); },
     {{"FirmwareImageDownload 65536", 25, "Failed to download image, offset: 65536"},
      {"FirmwareImageCommit", 26, "Failed to commit"}}},
    {"Update_BB",
     "12",
     [](IPSSD& logic, unsigned char disk) { return logic.Update_BB(disk, kImage, 4096); },
     {{"ReadBridgeConfig", 27, "Failed to read config file"},
      {"WriteBridgeConfig", 28, "Failed to write config file"},
      {"WriteBridgeFirmware", 29, "Failed to write bridge image"}}},
    {"InitTCG",
     "0",
     [](IPSSD& logic, unsigned char disk) { return logic.InitTCG(disk, false); },
     {{"InitTCGDevice", 16, "Failed to initialize the TCG"}}},
    {"InitTCG", "", [](IPSSD& logic, unsigned char disk) { return logic.InitTCG(disk, true); }, {}},
    {"Revert",
     "4",
     [](IPSSD& logic, unsigned char disk) { return logic.Revert(disk, "psid", false); },
     {{"Revert", 17, "Failed to revert"}, {"InitTCGDevice", 16, "Failed to initialize the TCG"}}},
    {"CheckPSID",
     "4",
     [](IPSSD& logic, unsigned char disk) { return logic.CheckPSID(disk, "psid", false); },
     {{"CheckPSID", 35, "Invalid PSID"}}},
    {"Relink",
     "",
     [](IPSSD& logic, unsigned char disk) { return logic.Relink(disk); },
     {{"Relink", 10, "Failed to relink"}},
     kToInit},
    {"GetRbuf",
     "01234",
     [](IPSSD& logic, unsigned char disk) {
       unsigned value = 0;
       return logic.GetRbuf(disk, value);
     },
     {{"GetRbuf", 36, "Failed to get data"}},
     kToInit},
};

class Steps : public testing::Test {
 protected:
  Steps() { owner_->SetZOR(&manager_, &owner_.service().List()); }

  int Run(const Operation& operation, const std::string& failing = "", bool throws = false) {
    mac::Sleep(std::chrono::seconds(5));  // nobody follows an enrolment any more
    play_.asked.clear();
    play_.failing = failing;
    play_.throws = throws;
    return operation.run(*owner_.operator->(), owner_.disk);
  }

  Owner owner_{"usb-nvme"};
  Play play_;
  PlayedManager manager_{owner_.service().Manager(), play_};
};

// GetState's attempts log as one of them.
std::string Record(const Operation& operation, const std::string& text) {
  const std::string name = operation.name;
  return "4 PORTLOGIC " + (name == "GetState" ? "GetStateInternal" : name) + ": " + text;
}

// The last thing that the drive was asked, but for how it is after that.
std::string LastOf(std::vector<std::string> asked) {
  const std::vector<std::string> look = {"Init", "CheckStatus", "Release"};
  const auto end = std::find_end(asked.begin(), asked.end(), look.begin(), look.end());
  return end == asked.end() || end[-1] == "CreateObj" ? asked.end()[-2] : end[-1];
}

std::vector<Failing> StepsOf(const Operation& operation) {
  std::vector<Failing> steps = {{"CreateObj", 4, "Failed to get ZOR object"},
                                {"Init", 5, operation.initFailure}};
  if (!operation.modes.empty()) steps.push_back({"CheckStatus", 6, "Failed to get status"});
  steps.insert(steps.end(), operation.steps.begin(), operation.steps.end());
  return steps;
}

TEST_F(Steps, EndTheOperationWithTheirOwnCode) {
  for (const Operation& operation : kOperations) {
    SCOPED_TRACE(operation.name);
    play_.mode = static_cast<unsigned char>(operation.modes.empty() ? 0 : operation.modes[0] - '0');
    EXPECT_EQ(Run(operation), 1);
    EXPECT_EQ(play_.asked.back(), "Release");
    for (const Failing& failing : StepsOf(operation)) {
      for (const bool throws : {false, true}) {
        SCOPED_TRACE(failing.step + (throws ? " throws" : " fails"));
        const size_t before = LogRecords().size();
        // A drive that says nothing hasn't called a password wrong.
        const bool isVerdict = failing.result == 7 || failing.result == 35;
        EXPECT_EQ(Run(operation, failing.step, throws), isVerdict && throws ? 6 : failing.result);
        if (failing.step != "CreateObj") {
          EXPECT_EQ(play_.asked.back(), "Release");
          EXPECT_EQ(LastOf(play_.asked), failing.step);
        }
        std::vector<std::string> records = LogRecords();
        records.erase(records.begin(), records.begin() + static_cast<ptrdiff_t>(before));
        if (!failing.logged.empty()) {
          EXPECT_THAT(records, Contains(Record(operation, failing.logged)));
        } else if (!throws) {
          EXPECT_TRUE(records.empty());
        }
      }
    }
  }
}

TEST_F(Steps, AreTakenInTheModesThatTheyAreMadeFor) {
  for (const Operation& operation : kOperations) {
    const std::string& modes = operation.modes;
    for (const char mode : std::string("01234")) {
      SCOPED_TRACE(operation.name + (" in mode " + std::string(1, mode)));
      play_.mode = static_cast<unsigned char>(mode - '0');
      const bool accepted = modes.empty() || modes.find(mode) != std::string::npos;
      EXPECT_EQ(Run(operation), accepted ? 1 : 11);
      if (accepted) continue;
      EXPECT_THAT(play_.asked, testing::ElementsAre("CreateObj", "Init", "CheckStatus", "Release"));
      EXPECT_EQ(LogRecords().back(),
                Record(operation, "Invalid mode, mode: " + std::string(1, mode)));
    }
  }
}

TEST_F(Steps, NeedADrive) {
  EXPECT_EQ(owner_->SetPassword(200, "p"), 2);
  EXPECT_EQ(owner_->RemovePassword(200, "p"), 2);
  EXPECT_EQ(owner_->SetPassword(nullptr, "p"), 3);
  EXPECT_THAT(LogRecords(), testing::IsSupersetOf({"4 PORTLOGIC SetPassword: Invalid disk index",
                                                   "4 PORTLOGIC RemovePassword: Invalid disk index",
                                                   "4 PORTLOGIC SetPassword: Invalid devIndex"}));
  const auto unready = HandedOut<IPSSD>(CreateNew_RIRA);
  EXPECT_EQ(unready->SetPassword(owner_.disk, "p"), 2);
  EXPECT_TRUE(play_.asked.empty());
}

TEST_F(Steps, ADriveThatIsRelinkedHasItsFilesWritten) {
  EXPECT_EQ(owner_->Relink(owner_.disk), 1);
  EXPECT_FALSE(control::Records("sync").empty()) << "its volumes are mounted";
}

// What is saved until its enrolment has ended, which may take seconds, is saved.
TEST_F(Steps, ADriveThatIsLockedHasItsFilesWrittenLast) {
  play_.mode = ISIL_PortableSSD::eMode_Unlocked;
  Macctl("fault drive.scsi usb-nvme key=5 asc=0x24 match=E6");  // it may have a reader
  size_t early = 99;
  play_.meanwhile = [&](const std::string& step) {
    if (step == "CancelToEnrollFingerprint") early = control::Records("sync").size();
  };
  EXPECT_EQ(owner_->Lock(owner_.disk, "p"), 1);
  EXPECT_EQ(early, 0u);
  EXPECT_FALSE(control::Records("sync").empty());
}

TEST_F(Steps, TheDriveWithItsUsersHomeIsNotSentAway) {
  const AnyUser user("Work");
  EXPECT_EQ(owner_->Relink(owner_.disk), 10);
  play_.mode = ISIL_PortableSSD::eMode_Unlocked;
  EXPECT_EQ(owner_->Lock(owner_.disk, "p"), 37);
  EXPECT_THAT(play_.asked, Not(testing::AnyOf(Contains("Relink"), Contains("Lock"))));
}

// As after a relink.
TEST_F(Steps, ADriveThatIsntReadyYetIsAskedAgain) {
  play_.failing = "CheckStatus";
  play_.meanwhile = [&](const std::string& step) {
    if (step == "Release") play_.failing.clear();
  };
  EXPECT_EQ(owner_.State().masterUserName, "Ada");
}

// It would hold up the owners of all others for minutes. One that refuses has answered.
TEST_F(Steps, ADriveThatNeverAnswersIsntAskedAgain) {
  control::SetClockSpeed(100);  // an answer takes no time
  const auto attempts = [&] {
    EXPECT_EQ(Run(kOperations[0], "Init"), 5);
    return std::count(play_.asked.begin(), play_.asked.end(), "Init");
  };
  Macctl("fault drive.scsi usb-nvme key=5 asc=0x24 times=always");
  EXPECT_EQ(attempts(), 3);
  Macctl("fault off");
  Macctl("fault drive.slow usb-nvme seconds=1000000 times=always");
  play_.meanwhile = [](const std::string& step) {
    if (step == "Init") mac::Sleep(std::chrono::seconds(30));
  };
  EXPECT_EQ(attempts(), 1);
}

// The drive has got a password meanwhile, but from somebody else.
TEST_F(Steps, AnothersPasswordIsNotTakenForTheOwners) {
  play_.mode = ISIL_PortableSSD::eMode_SecurityOff;
  play_.meanwhile = [&](const std::string& step) {
    const bool isSet = step == "SetPassword";
    if (isSet) play_.mode = ISIL_PortableSSD::eMode_Unlocked;
    play_.failing = isSet || step == "ValidatePassword" ? step : "";
  };
  EXPECT_EQ(owner_->SetPassword(owner_.disk, "p"), 13);
}

// What is being written would be lost, or half of it would come with the password.
TEST_F(Steps, AreTakenByOneChangeAtATime) {
  const auto another = HandedOut<IPSSD>(CreateNew_RIRA);
  another->SetZOR(&manager_, &owner_.service().List());
  const struct {
    unsigned char mode;
    std::function<int()> run;
  } changes[] = {
      {ISIL_PortableSSD::eMode_NotSetUp,
       [&] { return another->SetMasterName(owner_.disk, "Ada", "p"); }},
      {ISIL_PortableSSD::eMode_SecurityOff, [&] { return another->SetPassword(owner_.disk, "p"); }},
      {ISIL_PortableSSD::eMode_SecurityOff, [&] { return another->Relink(owner_.disk); }},
      {ISIL_PortableSSD::eMode_SecurityOff,
       [&] { return another->Revert(owner_.disk, "psid", true); }},
  };
  const std::pair<std::string, std::function<int()>> writes[] = {
      {"ShadowAreaWrite 0", [&] { return owner_->Update_SArea(owner_.disk, AreaOfThreeMiB()); }},
      {"FirmwareImageDownload 0",
       [&] { return owner_->Update_FW(owner_.disk, kImage, sizeof kImage); }},
      {"WriteBridgeFirmware", [&] { return owner_->Update_BB(owner_.disk, kImage, 4096); }},
  };
  for (const auto& change : changes) {
    for (const auto& [step, write] : writes) {
      SCOPED_TRACE(step + " and change " + std::to_string(&change - changes));
      play_.mode = change.mode;
      int beside = 0;
      play_.meanwhile = [&, step = step](const std::string& asked) {
        if (asked == step) beside = change.run();
      };
      EXPECT_EQ(write(), 1);
      EXPECT_EQ(beside, 11);
      EXPECT_EQ(change.run(), 1);
    }
  }
}

// Its owner has found his password, and works with it again.
TEST_F(Steps, ADriveThatIsBeingUnlockedOrLockedIsNotReset) {
  const auto another = HandedOut<IPSSD>(CreateNew_RIRA);
  another->SetZOR(&manager_, &owner_.service().List());
  const struct {
    const char* step;
    unsigned char mode;
    std::function<int()> run;
  } changes[] = {{"Unlock", ISIL_PortableSSD::eMode_Locked,
                  [&] { return owner_->Unlock(owner_.disk, "p"); }},
                 {"Lock", ISIL_PortableSSD::eMode_Unlocked,
                  [&] { return owner_->Lock(owner_.disk, "p"); }}};
  for (const auto& change : changes) {
    play_.mode = change.mode;
    int beside = 0;
    play_.meanwhile = [&](const std::string& asked) {
      if (asked == change.step) beside = another->Revert(owner_.disk, "psid", true);
    };
    EXPECT_EQ(change.run(), 1) << change.step;
    EXPECT_EQ(beside, 11) << change.step;
  }
}

TEST_F(Steps, AnImageThatEndsTooEarlyIsNotMadeUpWithZeros) {
  const std::wstring file = AreaOfThreeMiB();
  play_.mode = ISIL_PortableSSD::eMode_SecurityOff;
  play_.meanwhile = [&](const std::string& step) {
    if (step == "ShadowAreaWrite 0") fs::resize_file(file, 50000);
  };
  EXPECT_EQ(owner_->Update_SArea(owner_.disk, file), 31);
  EXPECT_EQ(play_.asked.end()[-2], "ShadowAreaWrite 0");
}

}  // namespace
