// First use of a drive, and names without a password.

#include "mac/drives/usb_nvme_security.h"
#include "portable.h"
#include "tests/support/fake_transfer.h"

namespace {

// Exercises the first use of a drive, where Init comes first and InitTCGDevice then makes the
// drive ready for a password, and breaks it off with faults at various points. A failed or
// interrupted set-up must leave a drive that a later attempt can finish, and a drive in use must
// keep its mode. The other tests cover names without a password, input that is refused, and drives
// that lack Opal or give poor answers. All but the last use a drive under ServiceOn; that one
// answers the commands itself through FakeDrive.
const std::string kDrive = "usb-nvme";

TEST(SetUp, FailureLeavesTheDriveFresh) {
  const ServiceOn mac({kDrive});
  const std::vector<std::vector<std::string>> faults = {
      {"drive.hide", kDrive, "what=msid"},
      {"drive.hide", kDrive, "what=lifecycle"},
      {"random"},
      {"drive.tcg", kDrive, "code=1", "match=FC"},
  };
  // Set once, before the loop: every fault has to leave the drive fresh enough for the next round
  // to start from.
  Macctl("drive " + kDrive + " mode=0");
  for (const auto& fault : faults) {
    const Portable portable = Found(kDrive);
    ASSERT_EQ(portable->Init(false), 1);
    // Placed after Init, so that the fault meets the set-up and not the first look at the drive.
    Fault(fault);
    EXPECT_EQ(portable->InitTCGDevice(), 2) << fault.back();
    EXPECT_FALSE(mac::drives::TablesOf(mac::drives::Drive(kDrive)).Active()) << fault.back();
  }
  const Portable portable = Found(kDrive);
  ASSERT_EQ(portable->Init(false), 1);
  EXPECT_EQ(portable->InitTCGDevice(), 1);
  EXPECT_EQ(portable->InitTCGDevice(), 2) << "nobody knows the owner's credential any more";
  EXPECT_EQ(ModeOf(kDrive), ISIL_PortableSSD::eMode_NotSetUp);
}

// A pulled cable or the end of the service, after each of its commands.
TEST(SetUp, CutShortIsFinishedTheNextTime) {
  const ServiceOn mac({kDrive});
  const auto setUp = [] {
    const Portable portable = Found(kDrive);
    EXPECT_EQ(portable->Init(false), 1);
    return portable->InitTCGDevice();
  };
  bool struck = true;
  // The cut moves on with each round, skip=1, 4, 7 and so on, until the set-up is through before
  // the fault is due. That round is the last.
  for (int at = 1; struck; at += 3) {
    SCOPED_TRACE(at);
    Macctl("drive " + kDrive + " mode=0");
    Macctl("fault drive.gone " + kDrive + " skip=" + std::to_string(at));
    const int result = setUp();
    // A fault leaves the list once it has struck. The drive is gone then and has to be attached
    // again before the second attempt.
    struck = Macctl("show faults").size() == 0;
    if (struck) Macctl("attach " + kDrive);
    EXPECT_TRUE(struck || result == 1);
    // In the last round the fault is still waiting and would hit the calls below.
    Macctl("fault off");
    // Its result isn't checked, since a drive whose first attempt was completed answers 2 here.
    // The mode and the password below show whether the set-up is whole.
    setUp();
    ASSERT_EQ(ModeOf(kDrive), ISIL_PortableSSD::eMode_NotSetUp);
    ASSERT_EQ(Opened(kDrive)->SetPassword("a password"), 1);
  }
}

// One that is in use isn't taken for such a drive when its record can't be read.
TEST(SetUp, ALostAnswerDoesNotBeginItAnew) {
  const ServiceOn mac({kDrive});
  Macctl("drive " + kDrive + " mode=2");
  const Portable portable = Found(kDrive);
  ASSERT_EQ(portable->Init(false), 1);
  // 0x3F is also what ResponseParser reports for an answer without a status.
  Macctl("fault drive.tcg " + kDrive + " code=0x3F match=F8A80000100100000000");
  EXPECT_EQ(portable->InitTCGDevice(), 2);
  // No fault is left over, so the 2 above came after the lost answer.
  EXPECT_EQ(Macctl("show faults").size(), 0u);
  EXPECT_EQ(ModeOf(kDrive), ISIL_PortableSSD::eMode_SecurityOff);
}

TEST(SetUp, NameWithoutPassword) {
  const ServiceOn mac({kDrive});
  Macctl("drive " + kDrive + " mode=1");
  // 128 characters are the limit. A name that is too long changes nothing, while one that is
  // accepted moves the drive from NotSetUp to SecurityOff.
  EXPECT_EQ(Opened(kDrive)->SetMasterUserNameWithoutPassword(std::string(129, 'x')), 2);
  EXPECT_EQ(ModeOf(kDrive), ISIL_PortableSSD::eMode_NotSetUp);
  const std::string longest(128, 'x');
  EXPECT_EQ(Opened(kDrive)->SetMasterUserNameWithoutPassword(longest), 1);
  EXPECT_EQ(Opened(kDrive)->GetMasterUserName(), longest);
  EXPECT_EQ(ModeOf(kDrive), ISIL_PortableSSD::eMode_SecurityOff);
  EXPECT_EQ(Opened(kDrive)->SetMasterUserNameWithoutPassword("Ada"), 1);
  EXPECT_STREQ(Opened(kDrive)->GetMasterUserName(), "Ada");
}

TEST(SetUp, EmptyPasswordsSendNothing) {
  const ServiceOn mac({kDrive});
  const Portable portable = Opened(kDrive);
  // Counted after Opened, whose own commands would otherwise be taken for those of the calls
  // below.
  const size_t sent = SentTo(kDrive).size();
  EXPECT_EQ(portable->SetPassword(""), 2);
  EXPECT_EQ(portable->ChangePassword("a password", ""), 2);
  EXPECT_EQ(portable->ValidatePassword(""), 2);
  EXPECT_EQ(SentTo(kDrive).size(), sent);
}

TEST(SetUp, DriveWithoutOpalIsNotUsed) {
  const ServiceOn mac({kDrive});
  const Portable portable = Found(kDrive);
  Macctl("fault drive.hide " + kDrive + " what=opal");
  EXPECT_EQ(portable->Init(false), 2);
  EXPECT_EQ(portable->CheckStatus(), 1);
  EXPECT_EQ(portable->GetMode(), ISIL_PortableSSD::eMode_Factory);
  EXPECT_STREQ(portable->GetMasterUserName(), "");
}

// A session start that is answered without numbers has started nothing.
TEST(SetUp, SessionWithoutNumbers) {
  FakeDrive drive;
  drive.respond = [](const FakeCommand& command) {
    FakeAnswer answer;
    if (command.operation != "DataIn") return answer;
    answer.data.resize(command.length);
    if (command.block[3] == 0x01 && command.block[2] == 0) {  // discovery: Opal on ComID 1001h
      const Bytes opal = {0x02, 0x03, 0x10, 0x10, 0x10, 0x01};
      std::copy(opal.begin(), opal.end(), answer.data.begin() + 48);
    } else {
      // An empty list, 0xF0 0xF1, stands where the session numbers belong, and the status list
      // after it says 0. The answer is a success in all but its content.
      const Bytes reply = {0xF8, 0xF0, 0xF1, 0xF9, 0xF0, 0, 0, 0, 0xF1};
      answer.data[19] = answer.data[43] = 1;
      answer.data[55] = static_cast<unsigned char>(reply.size());
      std::copy(reply.begin(), reply.end(), answer.data.begin() + 56);
    }
    return answer;
  };
  const Portable portable(new ZOR_UsbNVMeWithTCG(drive.Scsi(), false));
  ASSERT_EQ(portable->Init(false), 1);
  EXPECT_EQ(portable->CheckStatus(), 2);
  EXPECT_EQ(drive.commands.back().block[1], 0x02) << "the stack reset, which fails here, too";
}

}  // namespace
