// What goes through the bridge, or to it: secure erase, firmware, the bridge's own settings.

#include <future>

#include "mac/drives/firmware.h"
#include "portable.h"
#include "tests/support/fake_transfer.h"

namespace {

const std::string kDrive = "usb-nvme";

class Bridge : public testing::TestWithParam<std::string> {};

// Taken from the test machine's own account of the drive, not through the interface under test.
std::string OptionOf(const std::string& drive, const char* name) {
  return Macctl("drive " + drive)["options"][name].asString();
}

// In the pieces in which the service sends an image: 64 KiB each, the last one filled up.
int Update(const std::string& drive, const std::string& revision, size_t size = 150000) {
  constexpr size_t kPiece = 65536;
  const Portable portable = Found(drive);
  Bytes image = mac::drives::MakeFirmware(Bytes(revision.begin(), revision.end()), size);
  // Rounds up to whole pieces: 150000 bytes become 3 * 65536 = 196608.
  image.resize((size + kPiece - 1) / kPiece * kPiece);
  for (size_t offset = 0; offset < image.size(); offset += kPiece) {
    Bytes piece(&image[offset], &image[offset] + kPiece);
    const int result = portable->FirmwareImageDownload(piece, offset);
    // The first piece that fails ends the update, and no commit follows it.
    if (result != 1) return result;
  }
  return portable->FirmwareImageCommit();
}

// The phases of a command on its way through the bridge.
const std::string kSubmit = "EA5A80", kRun = "EB5A81", kSendData = "EA5A81", kComplete = "EB5A82";

TEST(SecureErase, SaysDoneOnlyWhenTheDataIsGone) {
  const ServiceOn mac({kDrive});
  const std::vector<std::string> content = VolumesOf(kDrive);
  ASSERT_FALSE(content.empty());
  // All four strike before the erase has been carried out, so the answer must be 2 and the volumes
  // must still be there.
  const std::vector<std::vector<std::string>> refusals = {
      {"drive.scsi", kDrive, "key=5", "match=" + kSubmit},
      {"drive.scsi", kDrive, "key=5", "match=" + kRun},
      {"drive.scsi", kDrive, "status=8", "match=" + kRun},
      {"drive.nvme", kDrive, "type=2", "code=0x86"},
  };
  for (const auto& refusal : refusals) {
    Fault(refusal);
    EXPECT_EQ(Found(kDrive)->SecureErase(), 2) << refusal.back();
    // A fault leaves the list once it has struck. An empty list thus proves that the erase got as
    // far as the phase in question and did not fail for some other reason.
    EXPECT_EQ(Macctl("show faults").size(), 0u) << "was met";
    EXPECT_EQ(VolumesOf(kDrive), content) << refusal.back();
  }
  control::Run({"drive", kDrive, "mode=4", "password=a password"});
  EXPECT_EQ(Found(kDrive)->SecureErase(), 2) << "is locked";
  EXPECT_EQ(VolumesOf(kDrive), content);

  // Ends the locked state, so that the erase can go through.
  Macctl("drive " + kDrive + " mode=2");
  EXPECT_EQ(Found(kDrive)->SecureErase(), 1);
  EXPECT_TRUE(VolumesOf(kDrive).empty());
  // This phase follows the one that runs the command, so the data may be gone when the refusal
  // arrives. The answer is still 2, because 1 is kept for an erase that is known to be done.
  Macctl("fault drive.scsi " + kDrive + " key=5 match=" + kComplete);
  EXPECT_EQ(Found(kDrive)->SecureErase(), 2) << "nobody knows whether it was done";
}

// Sense data of an earlier command, in either format, comes with a refusal of this one.
TEST(SecureErase, IsRefusedForAnEarlierFailure) {
  // In SCSI, response codes 0x71 and 0x73 mean a deferred error in fixed and in descriptor format.
  // 0xF1 is 0x71 with the top bit set, which is not part of the code: 0xF1 & 0x7F = 0x71.
  for (const unsigned char format : {0x71, 0xF1, 0x73}) {
    FakeDrive drive;
    drive.respond = [&](const FakeCommand&) { return FakeAnswer{.sense = {format, 3, 3}}; };
    EXPECT_EQ(Portable(new ZOR_UsbNVMeWithTCG(drive.Scsi(), false))->SecureErase(), 2) << +format;
  }
}

TEST_P(Bridge, PassesFirmwareOn) {
  const std::string drive = GetParam();
  const ServiceOn mac({drive});
  const std::string old = OptionOf(drive, "firmware");
  for (const std::string& phase : {kSubmit, kSendData, kRun}) {
    Macctl("fault drive.scsi " + drive + " key=5 match=" + phase);
    EXPECT_EQ(Update(drive, "BROKEN01"), 2) << phase;
    EXPECT_EQ(Macctl("show faults").size(), 0u) << phase;
  }
  // New firmware shows only after a restart, as the second half of the test demonstrates. Without
  // this step the old revision would say nothing about whether a broken update had been kept.
  Relinked(drive);
  EXPECT_EQ(OptionOf(drive, "firmware"), old);

  EXPECT_EQ(Update(drive, "NEWER002"), 1);
  EXPECT_EQ(OptionOf(drive, "firmware"), old) << "until the drive restarts";
  Relinked(drive);
  EXPECT_EQ(OptionOf(drive, "firmware"), "NEWER002");
}

// "Needs a reset" is what a commit may say, and no more than that.
TEST(Firmware, CompletionsOtherThanSuccess) {
  const ServiceOn mac({kDrive});
  Bytes piece(65536);
  // Each completion is given to a download and then to a commit, hence times=2. Code 11 counts as
  // success for a commit only together with type 1; with type 0 it is a failure, as is code 7. A
  // download accepts none of them.
  const struct {
    const char *type, *code;
    int commit;
  } cases[] = {{"type=1", "code=11", 1}, {"type=0", "code=11", 2}, {"type=1", "code=7", 2}};
  for (const auto& c : cases) {
    Macctl("fault drive.nvme " + kDrive + " " + c.type + " " + c.code + " times=2");
    EXPECT_EQ(Found(kDrive)->FirmwareImageDownload(piece, 0), 2) << c.code;
    EXPECT_EQ(Found(kDrive)->FirmwareImageCommit(), c.commit) << c.code;
  }
}

TEST_P(Bridge, TakesNewFirmwareOfItsOwn) {
  const std::string drive = GetParam();
  const ServiceOn mac({drive});
  // The three bytes show up as the text 020304 in the drive's options. 65535 is the greatest
  // length that 16 bits can hold; the byte added further down makes it 65536.
  Bytes image = mac::drives::MakeFirmware({0x02, 0x03, 0x04}, 65535);
  EXPECT_EQ(Found(drive)->WriteBridgeFirmware(image), 1);
  Relinked(drive);
  EXPECT_EQ(OptionOf(drive, "bridge"), "020304");

  // Counted before the call, to show that the image that is too long is refused without a command
  // being sent.
  const size_t sent = SentTo(drive).size();
  image.push_back(0);
  EXPECT_EQ(Found(drive)->WriteBridgeFirmware(image), 2) << "longer than its frame can say";
  EXPECT_EQ(SentTo(drive).size(), sent);
  // 4096 bytes would fit, so here it is the content that is refused.
  image.assign(4096, 0x42);
  EXPECT_EQ(Found(drive)->WriteBridgeFirmware(image), 2) << "no firmware";
}
INSTANTIATE_TEST_SUITE_P(Of, Bridge, testing::Values("usb-nvme", "zaphe"), DriveName);

TEST(BridgeSettings, ARefusedReadIsNotWrittenBack) {
  const ServiceOn mac({kDrive});
  const Portable portable = Found(kDrive);
  ISIL_PortableSSD::BridgeConfig_ASMedia config;
  config.bytes[127] = 0x5A;
  ASSERT_EQ(portable->WriteBridgeConfig(config), 1);

  // The caller's copy now differs from what the bridge holds, 0x11 against 0x5A, so a failed read
  // that touched it would be noticed.
  config.bytes[127] = 0x11;
  Macctl("fault drive.scsi " + kDrive + " key=5 match=E0");
  EXPECT_EQ(portable->ReadBridgeConfig(config), 2);
  EXPECT_EQ(config.bytes[127], 0x11) << "as the caller left it";
  // The refused write must not get 0x11 into the bridge; the read after it still finds the 0x5A of
  // the first write.
  Macctl("fault drive.scsi " + kDrive + " key=5 match=E1");
  EXPECT_EQ(portable->WriteBridgeConfig(config), 2);
  EXPECT_EQ(portable->ReadBridgeConfig(config), 1);
  EXPECT_EQ(config.bytes[127], 0x5A);
}

TEST(BridgeSettings, RefusedQuestionsHaveNoAnswer) {
  const ServiceOn mac({kDrive});
  // The fault has to last, since it must meet both questions. They treat the caller's variable
  // differently on failure: the type keeps its 7, while rbuf is set to 0.
  Macctl("fault drive.scsi " + kDrive + " key=5 times=always");
  unsigned short type = 7;
  EXPECT_EQ(Found(kDrive)->GetBridgeASICType(type), 2);
  EXPECT_EQ(type, 7);
  unsigned rbuf = 7;
  EXPECT_EQ(Found(kDrive)->GetRbuf(rbuf), 2);
  EXPECT_EQ(rbuf, 0u);
}

TEST(BridgeSettings, Relink) {
  const ServiceOn mac({kDrive});
  const auto attached = [] { return !DiskOf(kDrive).empty(); };
  Macctl("fault drive.gone " + kDrive + " before=1");
  EXPECT_EQ(Found(kDrive)->Relink(), 2);
  Macctl("attach " + kDrive);
  EXPECT_EQ(Found(kDrive)->Relink(), 1);
  // The disk goes away and comes back by itself: it is missing after 500 ms and there again at 2.5
  // s on the test clock.
  control::AdvanceClock(std::chrono::milliseconds(500));
  EXPECT_FALSE(attached());
  control::AdvanceClock(std::chrono::seconds(2));
  EXPECT_TRUE(attached());
}

// Another one has begun something that takes several commands.
TEST(BridgeSettings, RelinkWaitsForItsTurn) {
  const ServiceOn mac({kDrive});
  const auto transfer = Scsi(AtaDevIndexDetail::PT_SNT, PathOf(kDrive, kUsbDriver));
  // Takes the drive's turn through a connection of its own, as another user of the drive would.
  Owned<IDriveTurn> turn(transfer->TakeTurn());
  const Portable portable = Found(kDrive);
  // Relink blocks until the turn is given back, so it needs a thread of its own. The turn must be
  // released before get, or this thread would wait for a Relink that is itself waiting for this
  // thread.
  auto relink = std::async(std::launch::async, [&] { return portable->Relink(); });
  EXPECT_EQ(relink.wait_for(std::chrono::milliseconds(100)), std::future_status::timeout);
  turn.reset();
  EXPECT_EQ(relink.get(), 1);
}

}  // namespace
