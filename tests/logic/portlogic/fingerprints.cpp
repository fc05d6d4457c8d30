// Fingerprints on the drive that has a reader: its owner enrols, names and removes them.

#include "owner.h"

namespace {

using testing::ElementsAre;

const std::string kDrive = "usb-nvme-finger";

class Fingers : public testing::Test {
 protected:
  Fingers() { Secure(); }

  void Secure() { owner_.Set({"mode=3", "password=" + std::string(kPassword)}); }

  // By slot; without a finger, "-".
  std::vector<std::string> Names() const {
    std::vector<std::string> names;
    for (const IPSSD::FPStatus& finger : owner_.State().fingerprints) {
      names.push_back(finger.enabled ? finger.name : "-" + finger.name);
    }
    return names;
  }
  static size_t InReader() { return Macctl("drive " + kDrive)["fingers"].size(); }
  int Next() const {
    auto state = static_cast<IPSSD::eFpState>(99);
    EXPECT_EQ(owner_->FP_EnrollState(owner_.disk, state), 1);
    return state;
  }
  void Enrol(uint8_t slot) const {
    ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, slot), 1);
    int state = 0;
    for (int i = 0; i < 10 && state < IPSSD::eFpState_Done; ++i) state = Next();
    ASSERT_EQ(state, IPSSD::eFpState_Done);
  }

  Owner owner_{kDrive};
};

TEST_F(Fingers, AreEnrolledFollowedNamedAndRemoved) {
  EXPECT_EQ(Next(), 4) << "a reader at rest says the same as one that has just taken a finger";
  EXPECT_THAT(Names(), ElementsAre("-", "-", "-", "-"));

  ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 2), 1);
  std::vector<int> states;
  for (int i = 0; i < 6; ++i) states.push_back(Next());
  EXPECT_THAT(states, ElementsAre(1, 1, 2, 1, 3, 0));
  Enrol(0);
  Enrol(3);
  std::string name = "Thumb";
  EXPECT_EQ(owner_->FP_SetName(owner_.disk, 0, name), 1);
  EXPECT_THAT(Names(), ElementsAre("Thumb", "-", "Fingerprint3", "Fingerprint4"));

  EXPECT_EQ(owner_->FP_Remove(owner_.disk, 2), 1);
  const size_t sent = SentTo(kDrive).size();
  EXPECT_EQ(owner_->FP_Remove(owner_.disk, 1), 1) << "there is none";
  EXPECT_THAT(Names(), ElementsAre("Thumb", "-", "-", "Fingerprint4"));
  EXPECT_GT(SentTo(kDrive).size(), sent);
  EXPECT_EQ(owner_->FP_Remove(owner_.disk, IPSSD::kAllFingerprints), 1);
  EXPECT_THAT(Names(), ElementsAre("-", "-", "-", "-"));
}

TEST_F(Fingers, AnEnrolmentEndsWhenTheDriveOrTheOwnerGivesUp) {
  Macctl("fault drive.finger " + kDrive + " values=6,5,3");
  ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 1), 1);
  EXPECT_EQ(Next(), 1);
  EXPECT_EQ(Next(), 4) << "over a status that nobody knows";
  EXPECT_EQ(LogRecords().back(), "4 PORTLOGIC FP_EnrollState: Unknown FP status");

  ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 1), 1);
  EXPECT_EQ(Next(), 1);
  EXPECT_EQ(owner_->FP_EnrollCancel(owner_.disk), 1);
  EXPECT_THAT(Names(), ElementsAre("-", "-", "-", "-"));
}

// The drive refuses to mark its slot as used: once, and then, though it has done it, twice.
TEST_F(Fingers, AreEnrolledOnlyWhenTheyOpenTheDrive) {
  const std::string fault =
      "fault drive.tcg " + kDrive + " code=1 match=F8A80000000900030003A80000000600000017 skip=1";
  Macctl(fault);
  Enrol(2);
  EXPECT_THAT(Names(), ElementsAre("-", "-", "Fingerprint3", "-"));
  EXPECT_EQ(owner_->FP_Remove(owner_.disk, 2), 1);

  ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 2), 1);
  Macctl(fault + " done=1 times=2");
  int state = 0;
  while (state < IPSSD::eFpState_Done) state = Next();
  EXPECT_EQ(state, IPSSD::eFpState_Cancelled);
  EXPECT_EQ(InReader(), 0u);
  EXPECT_THAT(Names(), ElementsAre("-", "-", "-", "-"));
}

// Another user removes what there is. No finger must be taken after that, nor said to be.
TEST_F(Fingers, AnEnrolmentEndsWithARemovalBesideIt) {
  const std::function<int()> removals[] = {
      [&] { return owner_->FP_Remove(owner_.disk, 1); },
      [&] { return owner_->RemovePassword(owner_.disk, kPassword); },
  };
  Enrol(1);
  for (const auto& remove : removals) {
    ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 2), 1);
    EXPECT_EQ(Next(), 1);
    EXPECT_EQ(remove(), 1);
    for (int i = 0; i < 5; ++i) EXPECT_EQ(Next(), 4);
    EXPECT_THAT(Names(), ElementsAre("-", "-", "-", "-"));
  }
  const std::vector<std::string> sent = SentTo(kDrive);
  const auto isCancel = [](const std::string& block) { return block.rfind("B5F00005", 0) == 0; };
  EXPECT_EQ(std::count_if(sent.begin(), sent.end(), isCancel), 2) << "the reader knows, too";
}

// Each gets the name of its own slot. One without a name would outlive the password.
TEST_F(Fingers, AreEnrolledAtTwoDrivesAtOnce) {
  Macctl("attach second like=" + kDrive + " mode=3 password=secret");
  owner_.Find();
  ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 0), 1);
  ASSERT_EQ(owner_->FP_EnrollStart(&owner_.service().Index("second"), 2), 1);
  while (Next() != IPSSD::eFpState_Done) {
  }
  EXPECT_THAT(Names(), ElementsAre("Fingerprint1", "-", "-", "-"));
}

// Whoever looks, and at whichever drive: a resting reader says the same as one that has just taken
// a finger.
TEST_F(Fingers, AreNotMadeUpByALateLook) {
  Enrol(1);
  EXPECT_EQ(owner_->FP_Remove(owner_.disk, 1), 1);
  for (int i = 0; i < 5; ++i) EXPECT_NE(Next(), 3);
  EXPECT_THAT(Names(), ElementsAre("-", "-", "-", "-"));

  ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 2), 1);
  const std::string disk = DiskOf(kDrive);
  Macctl("detach " + kDrive);
  Macctl("attach second like=" + kDrive + " mode=3 password=secret");
  ASSERT_EQ(DiskOf("second"), disk);
  const Service rescanned;
  owner_->SetZOR(&rescanned.Manager(), &rescanned.List());
  auto state = IPSSD::eFpState_NoChange;
  EXPECT_EQ(owner_->FP_EnrollState(&rescanned.Index("second"), state), 1);
  EXPECT_EQ(state, IPSSD::eFpState_Cancelled);
}

TEST_F(Fingers, AreEnrolledByOneUserAtATime) {
  control::SetClockSpeed(1);
  const auto another = HandedOut<IPSSD>(CreateNew_RIRA);
  another->SetZOR(&owner_.service().Manager(), &owner_.service().List());
  ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 1), 1);
  control::AdvanceClock(std::chrono::minutes(1));
  EXPECT_EQ(Next(), 1);
  EXPECT_EQ(another->FP_EnrollStart(owner_.disk, 2), 18);
  control::AdvanceClock(std::chrono::minutes(1));
  EXPECT_EQ(another->FP_EnrollStart(owner_.disk, 2), 1) << "nobody follows the other one any more";
  EXPECT_EQ(owner_->FP_EnrollCancel(owner_.disk), 1);
  EXPECT_EQ(another->FP_EnrollStart(owner_.disk, 3), 1);
}

// The reader had just taken it. Whoever cancels removes it at once: no list shows it, and it opens
// the drive.
TEST_F(Fingers, GoWithThePasswordHoweverTheirEnrolmentEnded) {
  const auto unlock = [&] {
    owner_.AwaitReturn();
    EXPECT_EQ(owner_->Unlock(owner_.disk, kPassword), 1);
    owner_.AwaitReturn();
  };
  const struct {
    std::function<void()> run;
    size_t left;  // with the one that is listed
  } ends[] = {
      {[] {}, 2},  // the window was closed
      {[&] { owner_.Replug(), unlock(); }, 2},
      {[&] {
         mac::Sleep(std::chrono::seconds(6));
         EXPECT_EQ(owner_->FP_EnrollStart(owner_.disk, 3), 1);
         EXPECT_EQ(owner_->FP_EnrollCancel(owner_.disk), 1);
       },
       1},
      {[&] { owner_->FP_EnrollCancel(owner_.disk); }, 1},
      {[&] { owner_->FP_Remove(owner_.disk, 0); }, 1},
      {[&] { owner_->Lock(owner_.disk, kPassword), unlock(); }, 1},
  };
  for (const auto& end : ends) {
    SCOPED_TRACE(&end - ends);
    Secure();
    Enrol(1);
    ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 2), 1);
    end.run();
    EXPECT_EQ(InReader(), end.left);
    EXPECT_THAT(Names(), ElementsAre("-", "Fingerprint2", "-", "-"));
    EXPECT_EQ(owner_->RemovePassword(owner_.disk, kPassword), 1);
    EXPECT_EQ(InReader(), 0u);
  }
}

// The drive has confirmed the removal, but nobody has heard it.
TEST_F(Fingers, GoWithAPasswordWhoseRemovalIsntAnswered) {
  Enrol(1);
  Macctl("fault drive.tcg " + kDrive + " answer=none done=1 match=FC");
  EXPECT_EQ(owner_->RemovePassword(owner_.disk, kPassword), 1);
  EXPECT_EQ(Macctl("show faults").size(), 0u);
  EXPECT_EQ(InReader(), 0u);
}

// A locked drive would still take one, and open for it.
TEST_F(Fingers, ArentTakenByALockedDrive) {
  ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 2), 1);
  EXPECT_EQ(Next(), 1);
  EXPECT_EQ(owner_->Lock(owner_.disk, kPassword), 1);
  owner_.AwaitReturn();
  EXPECT_EQ(Next(), 4);
}

// The reader keeps them, and the table forgets them. It has refused to remove one.
TEST_F(Fingers, OfTheOwnerBeforeAResetDontOpenTheDrive) {
  const std::string psid = Macctl("drive " + kDrive)["options"]["psid"].asString();
  Enrol(1);
  ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 2), 1);
  ASSERT_EQ(owner_->Revert(owner_.disk, psid, true), 1);
  EXPECT_EQ(Next(), 4);
  EXPECT_EQ(InReader(), 2u);
  Macctl("fault drive.scsi " + kDrive + " key=5 asc=0x24 match=B5F00002 skip=1");
  EXPECT_EQ(owner_->SetMasterName(owner_.disk, "Bea", kPassword), 1);
  EXPECT_EQ(Macctl("show faults").size(), 0u);
  EXPECT_EQ(InReader(), 0u);
}

// Nobody has heard that the drive was reset, so the reader still waits for the former owner's.
TEST_F(Fingers, ArentTakenBesideTheNextPassword) {
  const std::string psid = Macctl("drive " + kDrive)["options"]["psid"].asString();
  const std::function<int()> passwords[] = {
      [&] { return owner_->SetMasterName(owner_.disk, "Bea", kPassword); },
      [&] {
        EXPECT_EQ(owner_->SetMasterName(owner_.disk, "Bea"), 1);
        return owner_->SetPassword(owner_.disk, kPassword);
      },
  };
  for (const auto& set : passwords) {
    ASSERT_EQ(owner_->FP_EnrollStart(owner_.disk, 2), 1);
    Macctl("fault drive.tcg " + kDrive + " answer=none done=1 match=F8A80000020500000001");
    EXPECT_EQ(owner_->Revert(owner_.disk, psid, true), 17);
    EXPECT_EQ(Macctl("show faults").size(), 0u);
    EXPECT_EQ(owner_->InitTCG(owner_.disk, true), 1);
    EXPECT_EQ(set(), 1);
    EXPECT_EQ(InReader(), 0u);
  }
}

// Alone, and with the password: they open the drive without it, and would do so under its next one.
TEST_F(Fingers, GoThoughTheDriveHidesWhatItIs) {
  const std::function<int()> removals[] = {
      [&] { return owner_->FP_Remove(owner_.disk, 1); },
      [&] { return owner_->RemovePassword(owner_.disk, kPassword); },
  };
  for (const auto& remove : removals) {
    Enrol(1);
    Macctl("fault drive.scsi " + kDrive + " key=5 asc=0x24 match=E6");
    EXPECT_EQ(remove(), 1);
    EXPECT_EQ(Macctl("show faults").size(), 0u);
    EXPECT_THAT(Names(), ElementsAre("-", "-", "-", "-"));
  }
}

TEST_F(Fingers, GoBeforeTheNextPasswordThoughTheDriveHidesWhatItIs) {
  const std::pair<const char*, std::function<int()>> passwords[] = {
      {"mode=1", [&] { return owner_->SetMasterName(owner_.disk, "Bea", kPassword); }},
      {"mode=2", [&] { return owner_->SetPassword(owner_.disk, kPassword); }},
  };
  for (const auto& [before, set] : passwords) {
    SCOPED_TRACE(before);
    Secure();
    Enrol(1);
    owner_.Set({before});
    ASSERT_EQ(InReader(), 1u);
    Macctl("fault drive.scsi " + kDrive + " key=5 asc=0x24 match=E6");
    EXPECT_EQ(set(), 1);
    EXPECT_EQ(InReader(), 0u);
  }
}

// The password goes first. What is left then would open the drive under its next one.
TEST_F(Fingers, GoAtTheLatestWhenTheDriveGetsItsNextPassword) {
  Enrol(1);
  Macctl("fault drive.gone " + kDrive + " match=B5F00002");
  EXPECT_EQ(owner_->RemovePassword(owner_.disk, kPassword), 1);
  EXPECT_EQ(Macctl("show faults").size(), 0u);
  owner_.Replug();
  EXPECT_EQ(owner_->SetPassword(owner_.disk, kPassword), 1);
  EXPECT_THAT(Names(), ElementsAre("-", "-", "-", "-"));
}

// Pulled at one command after the other, until the operation gets by without the last one.
TEST_F(Fingers, ADriveThatLeavesFailsTheStepThatItWasAskedFor) {
  const struct {
    const char* name;
    std::function<int(IPSSD&, unsigned char)> run;
    std::vector<int> results;
  } operations[] = {
      {"start",
       [](IPSSD& logic, unsigned char disk) { return logic.FP_EnrollStart(disk, 1); },
       {5, 6, 18, 1}},
      {"state",
       [](IPSSD& logic, unsigned char disk) {
         auto state = IPSSD::eFpState_NoChange;
         return logic.FP_EnrollState(disk, state);
       },
       {5, 19, 1}},
      {"cancel",
       [](IPSSD& logic, unsigned char disk) { return logic.FP_EnrollCancel(disk); },
       {20, 1}},
      {"remove",
       [](IPSSD& logic, unsigned char disk) { return logic.FP_Remove(disk, 127); },
       {21, 1}},
  };
  int common = 0;  // commands that all operations begin with
  for (const auto& operation : operations) {
    std::vector<int> results;
    bool left = true;
    for (int at = operation.results.front() == 5 ? 0 : common; left; ++at) {
      SCOPED_TRACE(operation.name + (" at " + std::to_string(at)));
      Secure();
      Enrol(3);
      Macctl("fault drive.gone " + kDrive + " skip=" + std::to_string(at));
      const int result = operation.run(*owner_.operator->(), owner_.disk);
      if (results.empty() || results.back() != result) results.push_back(result);
      if (result == 18) common = at;
      left = Macctl("show faults").size() == 0;
      Macctl("fault off");
      owner_.Replug();
      ASSERT_EQ(owner_.Mode(), ISIL_PortableSSD::eMode_Locked);
    }
    EXPECT_EQ(results, operation.results) << operation.name;
  }
}

}  // namespace
