// A drive does what it is asked, but its answer gets lost, or it leaves before it is done. What the
// owner is told is what the drive then does.

#include <algorithm>

#include "owner.h"

namespace {

constexpr char kNext[] = "the next one";

enum Mode { kOff = ISIL_PortableSSD::eMode_SecurityOff, kOpen, kLocked };

struct Operation {
  const char* name;
  Mode before;
  std::function<int(IPSSD&, unsigned char)> run;
  Mode after;
  const char* password = kPassword;  // after it
};
const Operation kChange = {
    "change", kOpen,
    [](auto& logic, auto disk) { return logic.ChangePassword(disk, kPassword, kNext); }, kOpen,
    kNext};
const Operation kOperations[] = {
    {"set", kOff, [](auto& logic, auto disk) { return logic.SetPassword(disk, kPassword); }, kOpen},
    kChange,
    {"remove", kOpen, [](auto& logic, auto disk) { return logic.RemovePassword(disk, kPassword); },
     kOff},
    {"lock", kOpen, [](auto& logic, auto disk) { return logic.Lock(disk, kPassword); }, kLocked},
    {"unlock", kLocked, [](auto& logic, auto disk) { return logic.Unlock(disk, kPassword); },
     kOpen},
};

class LostAnswers : public testing::TestWithParam<std::string> {
 protected:
  // Whether the drive is as after the operation.
  bool IsDone(const Operation& operation) {
    owner_.AwaitReturn();
    if (owner_.Mode() != operation.after) return false;
    if (operation.after != kOpen || operation.before == kLocked) return true;
    owner_.Replug();  // some drives tell a password right only when they are locked
    const bool isOpen = owner_->Unlock(owner_.disk, operation.password) == 1;
    owner_.AwaitReturn();
    return isOpen;
  }

  void LoseEachAnswer(const Operation& operation, const std::string& done) {
    const std::string fault = drive_ == "thunderbolt"
                                  ? "drive.nvme thunderbolt type=0 code=6 "
                                  : "drive.slow " + drive_ + " seconds=1000000 ";
    bool isStruck = true;
    for (int at = 0; isStruck; ++at) {
      SCOPED_TRACE(operation.name + (" at " + std::to_string(at)));
      owner_.Set(
          {"mode=" + std::to_string(operation.before), "password=" + std::string(kPassword)});
      Macctl("fault " + fault + done + " skip=" + std::to_string(at));
      const int result = operation.run(*owner_.operator->(), owner_.disk);
      isStruck = Macctl("show faults").size() == 0;
      Macctl("fault off");
      EXPECT_TRUE(isStruck || result == 1) << result;
      EXPECT_NE(result, 7) << "its owner would reset the drive";
      // 10: it is, but the computer may not see it yet.
      EXPECT_EQ(result == 1 || result == 10, IsDone(operation)) << result;
    }
  }

  const std::string drive_ = GetParam();
  Owner owner_{drive_};
};

// A Thunderbolt drive that is late answers nothing else either, so it says that it has failed.
TEST_P(LostAnswers, DontChangeWhatIsTrue) {
  for (const Operation& operation : kOperations) {
    if (operation.after == kLocked && drive_ != "usb-nvme") continue;  // others can't be locked
    LoseEachAnswer(operation, "done=1");
  }
}

// The drive never got the command. Some take any password for right while they are open.
TEST_P(LostAnswers, DontMakeAPasswordThatIsNone) { LoseEachAnswer(kChange, ""); }

INSTANTIATE_TEST_SUITE_P(Of, LostAnswers,
                         testing::Values("usb-nvme", "usb-sata", "usb-sata-legacy", "thunderbolt"),
                         DriveName);

class FirstSetUp : public testing::TestWithParam<std::string> {
 protected:
  int SetUp(const std::string& password) {
    return owner_->SetMasterName(owner_.disk, "Ada", password);
  }

  const std::string drive_ = GetParam();
  Owner owner_{drive_};
};

// A drive that has its name counts as set up, without a password.
TEST_P(FirstSetUp, BeginsOnlyWithAPasswordThatTheDriveTakes) {
  owner_.Set({"mode=1"});
  for (const size_t length : {0, 33}) EXPECT_EQ(SetUp(std::string(length, 'x')), 15) << length;
  EXPECT_EQ(owner_.Mode(), ISIL_PortableSSD::eMode_NotSetUp);
}

TEST_P(FirstSetUp, IsFinishedWhenItIsAskedForAgain) {
  bool isStruck = true;
  for (int at = 0; isStruck; ++at) {
    SCOPED_TRACE(at);
    owner_.Set({"mode=1", "name="});
    Macctl("fault drive.gone " + drive_ + " skip=" + std::to_string(at));
    SetUp(kPassword);
    isStruck = Macctl("show faults").size() == 0;
    Macctl("fault off");
    if (isStruck) owner_.Replug();
    if (owner_.Mode() == kLocked) {
      EXPECT_EQ(owner_->Unlock(owner_.disk, kPassword), 1);
      owner_.AwaitReturn();
    }
    EXPECT_EQ(SetUp(kPassword), 1);
    EXPECT_EQ(owner_.Mode(), kOpen);
    EXPECT_EQ(owner_.State().masterUserName, "Ada");
  }
  EXPECT_EQ(owner_->SetMasterName(owner_.disk, "Bea", kPassword), 1);
}

INSTANTIATE_TEST_SUITE_P(Of, FirstSetUp,
                         testing::Values("usb-nvme", "usb-sata", "usb-sata-legacy", "thunderbolt"),
                         DriveName);

class WrongPassword : public testing::Test {
 protected:
  void SetUp() override { owner_.Set({"mode=3", "password=" + std::string(kPassword)}); }

  int Try(const std::string& password) { return owner_->ValidatePassword(owner_.disk, password); }
  int TryPsid() {
    const std::string psid = Macctl("drive " + kDrive)["options"]["psid"].asString();
    return owner_->CheckPSID(owner_.disk, psid, true);
  }

  static inline const std::string kDrive = "usb-nvme";
  Owner owner_{kDrive};
};

TEST_F(WrongPassword, IsNotWhatADriveSaysThatHasLeft) {
  const std::pair<int, std::function<int()>> tries[] = {{7, [&] { return Try(kPassword); }},
                                                        {35, [&] { return TryPsid(); }}};
  for (const auto& [wrong, tried] : tries) {
    int result = 0;
    for (int at = 0; result != 1; ++at) {
      Macctl("fault drive.gone " + kDrive + " skip=" + std::to_string(at));
      result = tried();
      EXPECT_NE(result, wrong) << "at " << at;
      Macctl("fault off");
      owner_.Replug();
      SetUp();  // a drive comes back locked
    }
  }
}

// Each costs one try. After the last the drive doesn't take the right one either, until it is
// plugged in anew.
TEST_F(WrongPassword, IsNotWhatADriveSaysThatHasHeardTooMany) {
  owner_.Set({"tries=5"});
  for (int tries = 5; tries > 0; --tries) {
    EXPECT_EQ(Try(kPassword), 1) << tries;
    EXPECT_EQ(Try("wrong"), 7) << tries;
  }
  EXPECT_EQ(Try(kPassword), 6);
  owner_.Replug();
  SetUp();
  EXPECT_EQ(Try(kPassword), 1);
}

// It has refused to tell the salts, without which the right one is none.
TEST(WrongPasswordOfASataDrive, IsNotWhatItSaysWithoutItsSalts) {
  Owner owner("usb-sata");
  owner.Set({"mode=3", "password=" + std::string(kPassword)});
  const struct {
    int refusals;
    const char* password;
    int result;
  } cases[] = {{1, kPassword, 1}, {1, "wrong", 7}, {2, kPassword, 6}};
  for (const auto& [refusals, password, result] : cases) {
    Macctl("fault drive.ata usb-sata error=4 match=B0D5D7 times=" + std::to_string(refusals));
    EXPECT_EQ(owner->ValidatePassword(owner.disk, password), result) << refusals;
    EXPECT_EQ(Macctl("show faults").size(), 0u);
  }
}

}  // namespace
