// Enrolling, naming and removing fingers.

#include "portable.h"

namespace {

using testing::ElementsAre;

const std::string kDrive = "usb-nvme-finger";

// The base class switches the service on first, so the drive is there when the constructor's body
// sets its mode and password.
struct FingerDrive : ServiceOn {
  FingerDrive() : ServiceOn({kDrive}) {
    control::Run({"drive", kDrive, "mode=3", "password=a password"});
  }
};

// Reads through a newly opened object, so the names come from the drive and not from what an
// earlier object remembers. It also checks a rule for each slot: the name is empty exactly when no
// finger is enrolled.
std::vector<std::string> Names() {
  const Portable portable = Opened(kDrive);
  std::vector<std::string> names;
  for (unsigned slot = 0; slot < 4; ++slot) {
    bool enrolled = false;
    EXPECT_EQ(portable->GetFingerprintStatus(slot, enrolled), 1);
    EXPECT_EQ(enrolled, *portable->GetFingerprintName(slot) != 0);
    names.push_back(portable->GetFingerprintName(slot));
  }
  return names;
}

TEST(Fingerprints, EnrolNameAndRemove) {
  const FingerDrive mac;
  const Portable portable = Opened(kDrive);
  ASSERT_EQ(portable->BeginToEnrollFingerprint(2), 1);
  std::vector<int> seen;
  ISIL_PortableSSD::eFP_Status status{};
  // Each question moves the enrolment on by one status. The limit of 10 ends the loop if it never
  // reports the end.
  while (status != ISIL_PortableSSD::eFP_EnrollDone && seen.size() < 10) {
    ASSERT_EQ(portable->GetFingerprintEnrollStatus(status), 1);
    seen.push_back(static_cast<int>(status));
  }
  EXPECT_THAT(seen, ElementsAre(6, 7, 8, 9, 4));
  EXPECT_EQ(portable->SetFingerprintInfo(2, "Thumb"), 1);
  // Slot 0 has not been enrolled here; giving it a name is enough to mark it as in use, hence the
  // count of 2.
  EXPECT_EQ(portable->SetFingerprintInfo(0, "Left"), 1);
  EXPECT_EQ(Opened(kDrive)->GetFingerprintCount(), 2);
  EXPECT_THAT(Names(), ElementsAre("Left", "", "Thumb", ""));

  // Cancelled after one status, so slot 1 must still be empty in the lists below.
  ASSERT_EQ(portable->BeginToEnrollFingerprint(1), 1);
  ASSERT_EQ(portable->GetFingerprintEnrollStatus(status), 1);
  EXPECT_EQ(portable->CancelToEnrollFingerprint(), 1);

  EXPECT_EQ(portable->RemoveFingerprint(0), 1);
  EXPECT_EQ(portable->SetFingerprintInfo(0, ""), 1);
  EXPECT_THAT(Names(), ElementsAre("", "", "Thumb", ""));
  EXPECT_EQ(Opened(kDrive)->DeletePassword("a password"), 1);
  EXPECT_THAT(Names(), ElementsAre("", "", "", "")) << "fingers go with the password";
}

TEST(Fingerprints, NamesFollowWhetherTheSlotIsInUse) {
  const FingerDrive mac;
  // Breaks off a naming between its two writes: skip=2 lets the session start and the name pass,
  // then the mark is refused.
  const auto halfway = [](unsigned slot, const std::string& name) {
    const Portable portable = Opened(kDrive);
    // Session start, name, then the mark.
    Macctl("fault drive.tcg " + kDrive + " code=1 match=F8 skip=2");
    EXPECT_EQ(portable->SetFingerprintInfo(slot, name), 2);
  };
  ASSERT_EQ(Opened(kDrive)->SetFingerprintInfo(3, "Thumb"), 1);
  halfway(3, "");
  halfway(1, "Left");
  // The mark decides. Slot 3 lost its name but is still marked, so it gets a default name with
  // slot + 1 = 4. Slot 1 has a name stored but no mark, so it counts as empty.
  EXPECT_THAT(Names(), ElementsAre("", "", "", "Fingerprint 4"));
}

TEST(Fingerprints, RefusalsAndUnknownSlotsAreFailures) {
  const FingerDrive mac;
  control::SetClockSpeed(1000);
  const Portable portable = Opened(kDrive);
  Macctl("fault drive.scsi " + kDrive + " key=5 asc=0x24");
  EXPECT_EQ(portable->BeginToEnrollFingerprint(0), 2);
  Macctl("fault drive.scsi " + kDrive + " key=5 asc=0x24");
  auto status = ISIL_PortableSSD::eFP_CommandDone;
  EXPECT_EQ(portable->GetFingerprintEnrollStatus(status), 2);
  EXPECT_EQ(status, ISIL_PortableSSD::eFP_CommandDone);

  // The calls up to the next count are refused without sending a command. Slots run from 0 to 3;
  // 256 would turn into slot 0 if it were cut to one byte.
  size_t sent = SentTo(kDrive).size();
  bool enrolled = true;
  EXPECT_EQ(portable->BeginToEnrollFingerprint(4), 2);
  EXPECT_EQ(portable->RemoveFingerprint(256), 2);
  EXPECT_EQ(portable->SetFingerprintInfo(4, "Thumb"), 2);
  EXPECT_EQ(portable->GetFingerprintStatus(4, enrolled), 2);
  EXPECT_EQ(Found(kDrive)->GetFingerprintStatus(0, enrolled), 2) << "not checked yet";
  EXPECT_TRUE(enrolled);
  EXPECT_STREQ(portable->GetFingerprintName(4), "");
  EXPECT_EQ(SentTo(kDrive).size(), sent);

  // The drive keeps reporting a value that does not end the wait. RemoveFingerprint gives up after
  // its first command and 150 more.
  Macctl("fault drive.finger " + kDrive + " values=0x41");
  EXPECT_EQ(portable->RemoveFingerprint(0), 2) << "never ends";
  EXPECT_EQ(SentTo(kDrive).size(), sent + 1 + 150);
}

}  // namespace
