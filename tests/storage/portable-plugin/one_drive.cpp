// One drive that several parts of the service use at once, each with objects of its own: a new scan
// and a look at the drive's health don't wait until its owner has changed the password.

#include <atomic>
#include <future>
#include <thread>

#include "tests/support/firmware_image.h"
#include "tests/support/portable_drive.h"
#include "tests/support/service.h"

namespace {

// Asks for everything that a refresh asks for, and tries a password, without a pause, until the end
// of the scope.
class Refreshes {
 public:
  Refreshes(const Service& service, const std::string& drive)
      : reader_([this, &service, drive] {
          while (!end_ && !testing::Test::HasFailure()) Look(service, drive);
        }) {}
  ~Refreshes() {
    end_ = true;
    reader_.join();
  }

 private:
  static void Look(const Service& service, const std::string& drive) {
    const Portable portable = service.Make<ISIL_PortableSSD>(drive);
    EXPECT_EQ(portable->Init(false), 1);
    EXPECT_EQ(portable->CheckStatus(), 1);
    EXPECT_EQ(portable->ValidatePassword("a wrong one"), 2);
    EXPECT_EQ(service.Make<ISILDevSMARTInfo>(drive)->Execute(), 1);
    Bytes proof(512, 7);
    EXPECT_EQ(Prove(service, drive, proof), 1);
  }

  std::atomic<bool> end_ = false;
  std::thread reader_;
};

class OneDrive : public testing::TestWithParam<std::string> {};

TEST_P(OneDrive, AnswersEachUserForHimself) {
  const std::string drive = GetParam();
  const Service service({drive});
  const Portable portable = Ready(service.Make<ISIL_PortableSSD>(drive));
  ASSERT_EQ(portable->SetPassword("password 0"), 1);

  const Refreshes others(service, drive), more(service, drive);
  for (int i = 0; i < 100; ++i) {
    SCOPED_TRACE(i);
    const std::string old = "password " + std::to_string(i);
    ASSERT_EQ(portable->ChangePassword(old, "password " + std::to_string(i + 1)), 1);
    ASSERT_EQ(portable->ValidatePassword(old), 2);
  }
}
INSTANTIATE_TEST_SUITE_P(Of, OneDrive, testing::Values("usb-nvme", "thunderbolt"), DriveName);

// The relink waits for its turn behind the first session, and the password takes several.
TEST(OneDrive, GetsItsPasswordBeforeItLeaves) {
  const std::string drive = "usb-nvme";
  const Service service({drive});
  const Portable owners = Ready(service.Make<ISIL_PortableSSD>(drive)),
                 others = Ready(service.Make<ISIL_PortableSSD>(drive));
  Macctl("fault drive.slow " + drive + " seconds=0.05 times=always");
  const size_t before = SentTo(drive).size();
  auto password = std::async([&] { return owners->SetPassword("a password"); });
  while (SentTo(drive).size() == before) std::this_thread::yield();
  EXPECT_EQ(others->Relink(), 1);
  EXPECT_EQ(password.get(), 1);
}

// A command that the bridge takes in parts.
TEST(OneDrive, IsErasedAndUpdatedWhileOthersLook) {
  const std::string drive = "usb-nvme";
  const Service service({drive});
  const Portable portable = Ready(service.Make<ISIL_PortableSSD>(drive));
  const Refreshes others(service, drive);
  for (int i = 0; i < 50; ++i) {
    SCOPED_TRACE(i);
    Bytes chunk(4096);
    ASSERT_EQ(portable->FirmwareImageDownload(chunk, 0), 1);
  }
  EXPECT_EQ(portable->SecureErase(), 1);
}

// As the service sends it. The last piece is filled up.
int UpdateFirmware(ISIL_PortableSSD& portable) {
  constexpr size_t kPiece = 65536;
  const Bytes image = FirmwareImage("NEWFIRM1", 2 * kPiece);
  for (size_t at = 0; at < image.size(); at += kPiece) {
    Bytes piece(&image[at], &image[at] + kPiece);
    if (const int result = portable.FirmwareImageDownload(piece, at); result != 1) return result;
  }
  return portable.FirmwareImageCommit();
}

TEST(OneDrive, HasTimeToWriteItsFirmwareAndToEmptyItself) {
  const Service service({"system", "thunderbolt", "usb-nvme", "usb-sata"});
  control::SetClockSpeed(1000);
  const auto erase = [](ISIL_PortableSSD& portable) { return portable.SecureErase(); };
  const auto revert = [](ISIL_PortableSSD& portable) {
    return portable.Revert(Macctl("drive usb-nvme")["options"]["psid"].asString());
  };
  const auto updateBridge = [](ISIL_PortableSSD& portable) {
    Bytes image = FirmwareImage("234", 4096);
    return portable.WriteBridgeFirmware(image);
  };
  const struct {
    std::string slowStep;
    std::function<int(ISIL_PortableSSD&)> act;
  } cases[] = {
      {"thunderbolt match=10", UpdateFirmware},  {"usb-sata match=85 skip=1", UpdateFirmware},
      {"usb-nvme match=EB5A81", UpdateFirmware}, {"usb-nvme match=EB5A81", erase},
      {"usb-nvme match=B501 skip=1", revert},    {"usb-nvme match=A201 skip=1", revert},
      {"usb-sata match=E3", updateBridge},       {"usb-nvme match=E3", updateBridge},
  };
  for (const auto& [slowStep, act] : cases) {
    SCOPED_TRACE(slowStep);
    Macctl("drive usb-nvme mode=2");  // after a revert, too
    const Portable portable =
        Ready(service.Make<ISIL_PortableSSD>(slowStep.substr(0, slowStep.find(' '))));
    Macctl("fault drive.slow " + slowStep + " seconds=170");
    EXPECT_EQ(act(*portable), 1);
    EXPECT_EQ(Macctl("show faults").size(), 0u);
  }
  Macctl("fault drive.slow system match=10 seconds=170");
  EXPECT_EQ(Update(service, "system", FirmwareImage("NEW00001", 10000)), DEV_OK);
}

// Longer than for anything else: who gives up takes the drive for a broken one.
TEST(OneDrive, IsWaitedForWhileItEmptiesItself) {
  const std::string drive = "usb-nvme";
  const Service service({drive});
  const Portable owners = Ready(service.Make<ISIL_PortableSSD>(drive)),
                 others = service.Make<ISIL_PortableSSD>(drive);
  ASSERT_EQ(others->Init(false), 1);
  control::SetClockSpeed(50);
  Macctl("fault drive.slow " + drive + " match=EB5A81 seconds=120");
  auto erase = std::async([&] { return owners->SecureErase(); });
  while (Macctl("show faults").size() != 0) std::this_thread::yield();
  EXPECT_EQ(others->CheckStatus(), 1);
  EXPECT_EQ(erase.get(), 1);
}

}  // namespace
