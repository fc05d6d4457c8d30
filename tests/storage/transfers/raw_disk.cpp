// Reads of memory cards, and the commands that some of them are.

#include <gmock/gmock.h>

#include <atomic>
#include <future>
#include <thread>

#include "Dev/Foun/host.h"
#include "mac/disks.h"
#include "mac/disks/layout.h"
#include "mac/drives/proof.h"
#include "mac/machine/machine.h"
#include "mac/process.h"
#include "tests/support/log_records.h"
#include "tests/support/patience.h"
#include "tests/support/transfers.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

Owned<IGenericXfer> Node(const std::string& path) {
  return Made<IGenericXfer>(SILUX_CreateCtrl, &IUsbLibCtrl::CreateXfer, path,
                            R"({"DEV_TYPE":"SDC_GENERIC","VER":1,"PT_TYPE":4,"PHY_DRV_NUM":-1})");
}

// A card whose node already belongs to the user.
struct Card {
  explicit Card(const std::string& drive, const std::string& options = "series=AB")
      : machine({drive}), drive(drive), node("/dev/r" + DiskOf(drive)) {
    mac::disks::SetNodeOwner(node, mac::NSUserName());
    Macctl("drive " + drive + " " + options);
    transfer = Node(node);
    EXPECT_EQ(transfer->Open(true), 1);
  }
  bool InHealthMode() const { return Macctl("drive " + drive)["health"].asBool(); }

  control::TestMachine machine;
  const std::string drive, node;
  Owned<IGenericXfer> transfer;
  char buffer[512] = {};
};

TEST(RawDisk, HealthModeAndBack) {
  Card card("sd-card");
  const auto Read = [&] {
    return card.transfer->DataRead(0xA89DC000, IGenericXfer::FROM_START, card.buffer, 512);
  };
  ASSERT_EQ(card.transfer->EnterHealthMode(card.buffer), 1);
  ASSERT_EQ(Read(), 1);
  EXPECT_EQ(card.buffer[0], '\xB0');
  EXPECT_EQ(card.transfer->ExitHealthMode(card.buffer), 1);
  EXPECT_FALSE(card.InHealthMode());
  EXPECT_EQ(card.transfer->DataWrite(0, IGenericXfer::FROM_START, card.buffer, 512), 2);
}

TEST(RawDisk, TriesBothEntrySeries) {
  Card card("sd-card", "series=B");
  EXPECT_EQ(card.transfer->EnterHealthModeAndCheckSign(card.buffer), 1);
  EXPECT_EQ(card.buffer[76], 'J') << "the health record";
  const std::string failed =
      "4 SILUX EnterHealthModeAndCheckSign: Enter Health Report Mode Failed, retry count = ";
  EXPECT_THAT(LogRecords(),
              ElementsAre(failed + "0", failed + "1", failed + "2", failed + "3",
                          "3 SILUX EnterHealthModeAndCheckSign: Enter Health Report passed"));
}

// Whoever gives up on a card just closes it, or not even that.
TEST(RawDisk, NoCardIsLeftInHealthMode) {
  Card card("sd-card");
  Macctl("fault drive.card " + card.drive + " signature=0 times=always");
  ASSERT_EQ(card.transfer->EnterHealthModeAndCheckSign(card.buffer), 2);
  EXPECT_TRUE(card.InHealthMode());
  card.transfer->Close();
  EXPECT_FALSE(card.InHealthMode());

  ASSERT_EQ(card.transfer->Open(true), 1);
  ASSERT_EQ(card.transfer->Open(true), 1);
  ASSERT_EQ(card.transfer->EnterHealthMode(card.buffer), 1);
  card.transfer.reset();
  EXPECT_FALSE(card.InHealthMode());
  EXPECT_EQ(mac::raw::OpenCount(), 0);
}

// Only its first sector tells whether its files can be read again.
TEST(RawDisk, ACardHasLeftHealthModeWhenItShowsItsFiles) {
  Card card("sd-card");
  ASSERT_EQ(card.transfer->EnterHealthMode(card.buffer), 1);
  Macctl("fault raw.read " + card.node + " errno=5 skip=20 times=always");
  EXPECT_EQ(card.transfer->ExitHealthMode(card.buffer), 2);
  Macctl("fault off");
  EXPECT_EQ(card.transfer->ExitHealthMode(card.buffer), 1);
}

// Reads that mix with another's are other commands.
TEST(RawDisk, OnlyOneAtATimeHasACard) {
  Card card("sd-card");
  auto other = std::async(std::launch::async, [&] { return Node(card.node)->Open(true); });
  EXPECT_EQ(other.wait_for(std::chrono::milliseconds(200)), std::future_status::timeout);
  card.transfer->Close();
  EXPECT_EQ(other.get(), 1);
}

// A card counts the reads that are commands, and others may read in between.
TEST(RawDisk, ReadsOfOthersKeepNoCardInHealthMode) {
  Card card("sd-card");
  const int node = mac::raw::open(card.node);
  std::atomic<bool> done = false;
  auto other = std::async(std::launch::async, [&] {
    for (char sector[512]; !done; std::this_thread::sleep_for(std::chrono::milliseconds(2))) {
      mac::raw::lseek(node, 0);
      mac::raw::read(node, sector, sizeof sector);
    }
  });
  Bytes challenge(32, 7);
  const auto genuine = mac::drives::GenuineAnswer(mac::drives::Drive(card.drive), challenge);
  for (int i = 0; i < 25; ++i) {
    ASSERT_EQ(card.transfer->EnterHealthMode(card.buffer), 1);
    EXPECT_EQ(card.transfer->ExecuteFirstCmd(challenge.data(), card.buffer), 1);
    EXPECT_EQ(Bytes(card.buffer, card.buffer + 32), genuine);
    EXPECT_EQ(card.transfer->ExitHealthMode(card.buffer), 1);
    EXPECT_FALSE(card.InHealthMode());
  }
  done = true;
  other.get();
  mac::raw::close(node);
}

TEST(RawDisk, ShortReadIsNoAnswer) {
  Card card("sd-card");
  Macctl("fault raw.read " + card.node + " short=100 skip=3");  // the last sector of the series
  EXPECT_EQ(card.transfer->EnterHealthMode(card.buffer), 1);
  EXPECT_THAT(LogRecords(),
              ElementsAre("4 SILUX DataRead: read failed: 100 of 512 bytes",
                          "4 SILUX EnterHealthMode: DataRead failed, retry count = 0",
                          "4 SILUX EnterHealthMode: Enter Health Report Mode Failed, retry count = "
                          "0"));

  // The text of the last success still stands in the buffer.
  Macctl("fault raw.read " + card.node + " errno=5 times=always");
  EXPECT_EQ(card.transfer->EnterHealthMode(card.buffer), 2);
  EXPECT_EQ(card.transfer->EnterHealthModeAndCheckSign(card.buffer), 2);
}

// A scan waits for it, whatever stick it is.
TEST(RawDisk, ADyingDiskIsSoonGivenUp) {
  Card stick("foreign-flash", "");
  Macctl("fault drive.slow foreign-flash seconds=10 times=always");
  control::SetClockSpeed(20);
  const auto begun = mac::Uptime();
  EXPECT_EQ(stick.transfer->EnterHealthMode(stick.buffer), 2);
  EXPECT_LT(mac::Uptime() - begun, std::chrono::seconds(100)) << "twenty reads take 200";
}

TEST(RawDisk, CardThatHasLeft) {
  Card card("sd-card");
  ASSERT_EQ(card.transfer->EnterHealthMode(card.buffer), 1);
  Macctl("detach " + card.drive);
  EXPECT_EQ(card.transfer->DataRead(0, IGenericXfer::FROM_START, card.buffer, 512), 2);
  EXPECT_EQ(card.transfer->ExitHealthMode(card.buffer), 2);
  EXPECT_EQ(card.transfer->EnterHealthModeAndCheckSign(card.buffer), 2);
  EXPECT_EQ(card.transfer->Close(), 1);
  EXPECT_EQ(card.transfer->Open(true), 2);
}

TEST(RawDisk, CommandTravelsInReads) {
  Card card("flash");
  Bytes challenge(32);
  for (int i = 0; i < 32; ++i) challenge[i] = static_cast<unsigned char>(7 * i + 1);
  ASSERT_EQ(card.transfer->EnterHealthMode(card.buffer), 1);
  EXPECT_EQ(card.transfer->ExecuteFirstCmd(challenge.data(), card.buffer), 1);
  const auto genuine = mac::drives::GenuineAnswer(mac::drives::Drive(card.drive), challenge);
  EXPECT_EQ(Bytes(card.buffer, card.buffer + 32), genuine);
}

TEST(RawDisk, SizeInSectors) {
  const control::TestMachine machine({"sd-card"});
  const auto disk = Node("/dev/r" + DiskOf("sd-card"));
  unsigned long long sectors = 0, size = 0;
  EXPECT_EQ(disk->GetDiskSize(sectors, size), 1);
  EXPECT_EQ(sectors, SectorsOf("sd-card"));
  EXPECT_EQ(size, 512u);

  Macctl("fault plist diskutil without=Size");
  EXPECT_EQ(disk->GetDiskSize(sectors, size), 0);
  EXPECT_EQ(sectors + size, 0u);
  Macctl("fault plist diskutil cut=1");
  EXPECT_EQ(disk->GetDiskSize(sectors, size), 2);
}

TEST(RawDisk, NobodyIsAskedForWhatIsNoDisk) {
  const control::TestMachine machine;
  EXPECT_EQ(Node("/etc/hosts")->Open(true), 2);
  const std::string refused = "4 SILUX Open: _GetAuthorization/_CheckPathExist failed";
  EXPECT_THAT(LogRecords(), ElementsAre(refused));
  EXPECT_EQ(Node("/dev/rdisk99")->Open(true), 2);
  EXPECT_THAT(LogRecords(),
              ElementsAre(refused, "4 SILUX CheckPathExist: CheckPathExist path left", refused));
  EXPECT_THAT(Macctl("show prompts").items(), IsEmpty());
}

// The node belongs to the system until an administrator has agreed, and then stays the user's.
TEST(RawDisk, AsksAnAdministratorOnce) {
  const control::TestMachine machine({"sd-card"});
  const auto disk = Node("/dev/r" + DiskOf("sd-card"));
  const auto Prompts = [] { return Macctl("show prompts").items(); };
  EXPECT_EQ(disk->Open(true), 1);
  EXPECT_EQ(disk->Open(true), 1);
  ASSERT_EQ(Prompts().size(), 1u);
  EXPECT_EQ(Prompts()[0]["tool"].asString(), "/usr/sbin/chown");
  EXPECT_EQ(Prompts()[0]["text"].asString(), "Orvenda Talveron try to access your device.\n");
  EXPECT_THAT(LogRecords(), IsEmpty());
}

TEST(RawDisk, RefusedByTheAdministrator) {
  const control::TestMachine machine({"sd-card"});
  const auto disk = Node("/dev/r" + DiskOf("sd-card"));
  Macctl("set prompt refuse");
  EXPECT_EQ(disk->Open(true), 2);

  Macctl("set prompt grant");
  EXPECT_EQ(disk->Open(true), 2) << "a no holds for this card";
  ASSERT_EQ(Macctl("show prompts").size(), 1u);
  Macctl("detach sd-card");
  Macctl("attach sd-card");
  Macctl("fault authorization.create");
  EXPECT_EQ(disk->Open(true), 2);
  Macctl("fault authorization.start");
  EXPECT_EQ(disk->Open(true), 2);
  const std::string failed = "4 SILUX Open: _GetAuthorization/_CheckPathExist failed";
  EXPECT_THAT(
      LogRecords(),
      ElementsAre("4 SILUX _GetAuthorization: AuthorizationFree failed", failed, failed,
                  "4 SILUX _GetAuthorization: AuthorizationCreate failed", failed,
                  "4 SILUX _GetAuthorization: AuthorizationExecuteWithPrivileges failed", failed));
}

// The next drive takes the disk number of one that leaves: during the dialog, or right after it.
TEST(RawDisk, ConsentIsNotForADiskThatCameMeanwhile) {
  const control::TestMachine machine({"sd-card"});
  const std::string node = "/dev/r" + DiskOf("sd-card");
  const std::pair<const char*, const char*> moments[] = {{"set prompt hold", "set prompt grant"},
                                                         {"fault program chown seconds=1", ""}};
  for (const auto& [stop, goOn] : moments) {
    SCOPED_TRACE(stop);
    const size_t asked = Macctl("show prompts").size();
    Macctl(stop);
    auto opened = std::async(std::launch::async, [&] { return Node(node)->Open(true); });
    ASSERT_TRUE(Await([&] { return Macctl("show prompts").size() > asked; }));
    while (*goOn == 0 && Macctl("show faults").size() != 0) std::this_thread::yield();
    Macctl("detach sd-card");
    Macctl("attach sata");
    ASSERT_EQ("/dev/r" + DiskOf("sata"), node);
    if (*goOn != 0) Macctl(goOn);
    EXPECT_EQ(opened.get(), 2);
    EXPECT_EQ(mac::raw::open(node), -1) << "still the system's";
    Macctl("detach sata");
    Macctl("attach sd-card");
  }
}

// The card was listed, and has left since.
TEST(RawDisk, NobodyIsAskedForAFixedDisk) {
  const control::TestMachine machine({"sata"});
  EXPECT_EQ(Node("/dev/r" + DiskOf("sata"))->Open(true), 2);
  EXPECT_THAT(Macctl("show prompts").items(), IsEmpty());
}

// It may stay open for days. One scan waits a minute for it, others not at all.
TEST(RawDisk, NobodyWaitsLongForAnOpenDialog) {
  const control::TestMachine machine({"sd-card"});
  const auto disk = Node("/dev/r" + DiskOf("sd-card"));
  control::SetClockSpeed(30);
  Macctl("set prompt hold");
  EXPECT_EQ(disk->Open(true), 2);
  const auto begun = mac::Uptime();
  EXPECT_EQ(disk->Open(true), 2);
  EXPECT_LT(mac::Uptime() - begun, std::chrono::minutes(1));
  EXPECT_EQ(Macctl("show prompts").size(), 1u);
  Macctl("set prompt grant");
  EXPECT_TRUE(Await([&] { return disk->Open(true) == 1; }));
}

TEST(RawDisk, AsksInTheApplicationsLanguage) {
  const control::TestMachine machine({"sd-card"});
  Macctl("set prompt refuse");
  const auto disk = Node("/dev/r" + DiskOf("sd-card"));
  for (const wchar_t* language : {L"Kor", L"xyz"}) {
    OSAL::SystemUtilsImplMac::SetRegistryAppDataValue(L"", L"Locale", std::wstring(language));
    disk->Open(true);
    Macctl("detach sd-card");
    Macctl("attach sd-card");
  }
  const auto prompts = Macctl("show prompts");
  EXPECT_EQ(prompts[0]["text"].asString(), "Orvenda Talveron이 장치를 접근하려 합니다.");
  EXPECT_EQ(prompts[1]["text"].asString(), "Orvenda Talveron try to access your device.\n");
}

}  // namespace
