// Reading drives that answer well, badly or not at all.

#include <gmock/gmock.h>

#include <future>
#include <thread>

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/ZOR/ZORCommon/open_objects.h"
#include "mac/control/control.h"
#include "tests/logic/driveinfo/fake_drives.h"
#include "tests/support/log_records.h"

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

namespace {

// Each test gets a fresh fixture, so what one test finds out about its drives never reaches the
// next. The lists of fake drives are locals of the test bodies and are therefore gone before the
// machine is.
class Refresh : public testing::Test {
 protected:
  // It is set up before a test's body runs, so the machine stands before the first FakeDrives is
  // built.
  const mac::control::TestMachine machine_{{"system"}};
};

TEST_F(Refresh, ADriveThatFailsCostsOnlyItself) {
  // The four stand for an exception, an error code, no answer for now, and success. Their places
  // in the list, 0 to 3, are the indexes used below.
  FakeDrive throws, refuses, hangs, works;
  throws.execute = []() -> int { throw std::runtime_error("pulled"); };
  refuses.execute = [] { return DEV_FAILED; };
  std::promise<void> answer;
  // The lambda holds `answer` by reference, so the promise has to be declared before the list of
  // drives and outlive the refresh.
  hangs.execute = [&] {
    answer.get_future().wait();
    return DEV_OK;
  };
  const FakeDrives drives({throws, refuses, hangs, works});

  // The refresh needs a thread of its own, since it stays in the third drive until `answer` is
  // set. Until then only EXPECT may be used: leaving the test early would wait forever in the
  // destructor of this future.
  auto refresh = std::async(std::launch::async, [&] { return drives->UpdateDiskInfo(); });
  while (!drives.Common(3)) std::this_thread::yield();
  // Drive 3 has its record already while drive 2 is still being waited for, so a hanging drive
  // doesn't hold up those after it.
  EXPECT_FALSE(drives.Common(2));
  answer.set_value();
  // A refresh of all drives gives 1 although two of the four have failed. Asked for one drive, as
  // below, the result is that drive's own: 2 for the one that throws, 1 for the one that works.
  EXPECT_EQ(refresh.get(), 1);
  EXPECT_TRUE(drives.Common(2));
  EXPECT_FALSE(drives.Common(0));
  EXPECT_FALSE(drives.Common(1));
  EXPECT_EQ(drives->UpdateOneDiskInfo(0), 2);
  EXPECT_EQ(drives->UpdateOneDiskInfo(3), 1);
}

// Indexes of drives that have left stay, and callers ask for all.
TEST_F(Refresh, OnlyADriveThatIsThereIsMissed) {
  FakeDrive silent;
  silent.execute = [] { return DEV_FAILED; };
  const FakeDrives drives({silent});
  drives->UpdateDiskInfo();
  // Index 0 is a drive that refuses, index 1 lies past the end of the list. Callers see no
  // difference between them; only the log has one, with a line for disk[0] and none for disk[1].
  for (unsigned drive : {0, 1}) {
    EXPECT_FALSE(drives.Common(drive));
    EXPECT_EQ(drives->GetIntfTypeOfDev(drive), DIM_UNKNOWN);
  }
  EXPECT_THAT(LogRecords(), Contains(HasSubstr("No Common Disk Info detected for disk[0]")));
  EXPECT_THAT(LogRecords(), Not(Contains(HasSubstr("disk[1]"))));
}

TEST_F(Refresh, WhatOthersFoundOutLastsUntilAFullOne) {
  const FakeDrives drives({FakeDrive(), FakeDrive()});
  drives->UpdateDiskInfo();
  drives->SetIsOrvendaSSD(1, true);
  drives->SetAuthMode(1, DIM_AUTH_TRUSTED);
  drives->SetTempCriteria(1, 70, 80);
  // Fourteen values follow the index of the drive, so the last one, 14, is found in
  // benchProfile[13].
  drives->SetBenchProfile(1, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14);
  drives->SetVardenSupported(1, false, L"notice");
  // A null notice changes the flag alone: the record below has true from this call and still the
  // text from the one before.
  drives->SetVardenSupported(1, true, nullptr);
  drives->SetIsOrvendaSSD(2, true);  // no such drive

  // This refresh reads the drives anew but carries over what was set from outside. The full one
  // further down starts from nothing, and the mark is gone.
  EXPECT_EQ(drives->UpdateDiskInfoHome(), 1);
  const auto kept = drives.Common(1);
  EXPECT_TRUE(kept->IsOrvendaSSD());
  EXPECT_EQ(kept->GetAuthMode(), DIM_AUTH_TRUSTED);
  EXPECT_EQ(kept->tempCriteria[1], 80u);
  EXPECT_EQ(kept->benchProfile[13], 14);
  EXPECT_TRUE(kept->GetVardenSupported());
  EXPECT_STREQ(kept->GetVardenNotice(), L"notice");
  // The setters were given index 1, so drive 0 must have got none of it.
  EXPECT_FALSE(drives.Common(0)->IsOrvendaSSD());

  drives->UpdateDiskInfo();
  EXPECT_FALSE(drives.Common(1)->IsOrvendaSSD());
  EXPECT_TRUE(kept->IsOrvendaSSD());  // a copy stays as it is
}

// Each drive keeps its record until the new one is there. One late answer costs it nothing, two
// cost it the record.
TEST_F(Refresh, AFullOneAsksOnceMore) {
  int refusals = 0;
  FakeDrive late;
  // Each question uses up one refusal. With refusals = 1 the answers are failure, then success, so
  // asking a second time helps; with 2 both questions fail.
  late.execute = [&] { return refusals-- > 0 ? DEV_FAILED : DEV_OK; };
  std::promise<void> answer;
  FakeDrive slow;
  // The drive may be asked more than once, and a promise hands out its future a single time. A
  // shared future can be waited for repeatedly.
  const std::shared_future<void> answered = answer.get_future().share();
  bool isSlow = false;
  slow.execute = [&] {
    if (isSlow) answered.wait();
    return DEV_OK;
  };
  const FakeDrives drives({late, slow});
  drives->UpdateDiskInfo();

  // Both plain variables are set before the thread starts, which makes them visible to it without
  // a lock.
  isSlow = true;
  refusals = 1;
  auto refresh = std::async(std::launch::async, [&] { return drives->UpdateDiskInfo(); });
  // This gives the refresh time to reach the slow drive, whose old record must still be there
  // while the new one is on its way.
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  EXPECT_TRUE(drives.Common(1));
  answer.set_value();
  // The refresh has to end before `refusals` is written again, because its thread counts the same
  // variable down.
  refresh.get();
  EXPECT_TRUE(drives.Common(0));
  refusals = 2;
  drives->UpdateDiskInfo();
  EXPECT_FALSE(drives.Common(0));
}

// Another card in the same reader is another drive.
TEST_F(Refresh, MarksStayWithTheirDrive) {
  // `other` is copied before the serial numbers are set, so these are all that tells the two cards
  // apart.
  FakeDrive card(DeviceInterface::SD_CARD_USB_READER), other = card;
  card.serialNumber = std::string("1");
  other.serialNumber = std::string("2");
  FakeDrives drives({card});
  drives->UpdateDiskInfo();
  drives->SetIsOrvendaSDC(0, true);
  drives->SetAuthMode(0, DIM_AUTH_TRUSTED);
  // The same card is still in the reader, so its marks survive this refresh. After the exchange
  // below the same call drops them, the authentication mode included.
  drives->UpdateDiskInfoHome();
  EXPECT_TRUE(drives.Common(0)->isOrvendaSDC());
  drives.storage.Put({other});
  drives->UpdateDiskInfoHome();
  EXPECT_FALSE(drives.Common(0)->isOrvendaSDC());
  EXPECT_EQ(drives.Common(0)->GetAuthMode(), DIM_AUTH_NONE);
}

TEST_F(Refresh, MissingTextsHaveWords) {
  FakeDrive silent;
  silent.modelNumber.clear();
  silent.firmwareRevision.clear();
  FakeDrives drives({silent});
  drives->UpdateDiskInfo();
  const auto record = drives.Common(0);
  EXPECT_STREQ(record->GetModelName(), "UNKNOWN DRIVE");
  EXPECT_STREQ(record->GetSerialNo(), "INVALID SERIAL NUMBER");
  EXPECT_STREQ(record->GetFWRevision(), "N/A");
  EXPECT_STREQ(record->GetReadBuffer(), "00000000");
  EXPECT_STREQ(record->GetManufacturer(), "UNKNOWN");
  EXPECT_STREQ(drives->GetDetail(0), "");
  // There is no drive 1, and the caller still gets an empty text, not a null pointer.
  EXPECT_STREQ(drives->GetDevPath(1), "");

  drives.storage.Put({FakeDrive()});
  drives->UpdateDiskInfo();
  drives.storage.Put({silent});  // it doesn't answer this time
  drives->UpdateOneDiskInfo(0);
  // The name read earlier stays, and "UNKNOWN DRIVE" doesn't take its place.
  EXPECT_STREQ(drives.Common(0)->GetModelName(), "Example");
}

TEST_F(Refresh, DamagedHealthDataAreReadThrice) {
  int reads = 0, goodOne = 3;
  FakeDrive drive;
  // Exactly one read is whole, the one whose number is `goodOne`. With 3, the first two are
  // damaged and the refresh succeeds with its last try.
  drive.isHealthWhole = [&] { return ++reads == goodOne; };
  const FakeDrives drives({drive});
  drives->UpdateDiskInfo();
  const Owned<ISICommon> health(drives->GetNewSmartInfo_Common(0));
  ASSERT_TRUE(health);
  EXPECT_EQ(health->GetTbwStatus(), 1u);  // counted the other way round
  EXPECT_EQ(health->GetHealthStatus(), 3u);
  EXPECT_STREQ(health->GetSmartHeader(1), "Unknown");
  EXPECT_STREQ(health->GetSmartValue(2, 1), "2/1");
  EXPECT_EQ(health->GetSmartValue(3, 0), nullptr);

  // The whole read is put one beyond the three tries. If `reads` is 3, `goodOne` becomes 7, the
  // tries are numbers 4 to 6, and `reads` ends at goodOne - 1.
  goodOne = reads + 4;
  EXPECT_EQ(drives->UpdateSMARTInfo(0), 1);
  EXPECT_EQ(reads, goodOne - 1);
  const auto isKnown = [&] {
    return Owned<ISICommon>(drives->GetNewSmartInfo_Common(0)) != nullptr;
  };
  // The update gave 1 although no read was whole, and the earlier health data are still handed
  // out.
  EXPECT_TRUE(isKnown());
  // The counter is raised before it is compared, so no read can be number 0 and all are damaged
  // from here on.
  goodOne = 0;
  drives->UpdateDiskInfo();
  EXPECT_FALSE(isKnown()) << "what was good may not be so any more";
  EXPECT_EQ(drives->UpdateSMARTInfo(1), 2);
}

// ---- Whose drive it is ----

enum Mark {
  // Each mark has a bit of its own, so a sum of them can be taken apart again: 7 is kCandidate,
  // kNvme and kDriver.
  kCandidate = 1,
  kNvme = 2,
  kDriver = 4,
  kOem = 8,
  kPortable = 16,
  kExpress = 32,
  kCard = 64,
  kFlash = 128
};

// A true answer counts as 1 and is multiplied by its bit. One comparison thus covers all eight
// questions, and a mark that is set wrongly shows up as well as one that is missing.
int MarksOf(const IDIComm& record) {
  return record.IsOrvendaCandidate() * kCandidate + record.IsOrvendaNVMeCandidateWithSC() * kNvme +
         record.IsOrvendaNVMeDriverSupported() * kDriver + record.IsOrvendaOEM() * kOem +
         record.IsOrvendaRIRA() * kPortable + record.isOrvendaSDXCNVMe() * kExpress +
         record.isOrvendaSDC() * kCard + record.isOrvendaUFD() * kFlash;
}

TEST_F(Refresh, MarksFollowFromTheModelName) {
  using Type = DeviceInterface;
  // Neighbouring rows differ in little, to show what decides. "2GB" at the end costs kNvme, a word
  // in front costs everything, and the letter case matters for AA0001 and the portable drives but
  // not for "ssd".
  const struct {
    const char* model;
    Type::eIntfType type;
    int marks;
    const char* manufacturer = "";
  } kCases[] = {
      {"ORVENDA ssd 979", Type::NVME, kCandidate | kNvme | kDriver},
      {"Orvenda SSD 981", Type::NVME, kCandidate | kNvme},
      {"Orvenda 901", Type::NVME, kCandidate | kNvme},
      {"Orvenda SSD 901 2GB", Type::NVME, kCandidate},
      {"Orvenda SSD 901", Type::SATA, kCandidate},
      {"Orvenda SSD 90", Type::NVME, 0},
      {"An Orvenda SSD 901", Type::NVME, 0},
      {"ORVENDA AA0001", Type::SATA, kOem},
      {"Orvenda AA0001", Type::SATA, 0},
      {"Orvenda Portable SSD Kestan 2", Type::USB_NVME, kPortable},
      {"orvenda portable ssd kestan", Type::USB_NVME, 0},
      {"Orvenda SD Express", Type::USB_NVME_SD_CARD, kExpress, "ORVENDA"},
      {"Orvenda SD Express", Type::USB_NVME_SD_CARD, 0, "Example"},
      {"Orvenda SD Express", Type::USB_NVME, 0, "ORVENDA"},
      {"SD", Type::SD_CARD_USB_READER, kCard, "orvenda"},
      {"SD", Type::SD_CARD_SD_HOST, kCard, "orvenda"},
      {"SD", Type::SD_CARD_SD_HOST, 0, "Orvenda"},
      {"Flash", Type::USB_FLASH_DRIVE, kFlash, "orvenda"},
  };
  std::vector<FakeDrive> list;
  for (const auto& one : kCases) {
    list.emplace_back(one.type, one.model).manufacturer = std::string(one.manufacturer);
  }
  const FakeDrives drives(list);
  drives->UpdateDiskInfo();
  // Records are found under the position of their drive in the list, which is that of its case in
  // the table.
  for (unsigned i = 0; i < list.size(); ++i) {
    EXPECT_EQ(MarksOf(*drives.Common(i)), kCases[i].marks) << kCases[i].model;
  }
}

// A bridge that refuses the question gives no text.
TEST_F(Refresh, ABridgeWithoutVersion) {
  FakeDrive drive(DeviceInterface::USB_SATA, product::IdentityOf("usb-sata").model);
  drive.bridgeVersion = nullptr;
  const FakeDrives drives({drive});
  drives->UpdateDiskInfo();
  // The lines below dereference the record, so the test must stop here if there is none.
  ASSERT_TRUE(drives.Common(0));
  EXPECT_STREQ(drives.Common(0)->GetBBVersion(), "");
  EXPECT_EQ(drives.Common(0)->GetRiraMode(), 5);
}

// ---- A plug-in that knows TCG security ----

struct TcgInfo : ISILTCGInfo {
  explicit TcgInfo(bool isSupported) { information.isSupported = isSupported; }
  // The object deletes itself, so it must come from `new`. What GetInformation returns points into
  // it and is gone after this call.
  void Release() override { delete this; }
  int Execute() override { return DEV_OK; }
  const Information* GetInformation() override { return &information; }
  Information information;
};
struct TcgStatus : ISILDevTCGStatus {
  // It affirms everything, so a drive that is not reported as locked below owes that to something
  // other than this status.
  struct Locked : ITCGStatus {
    void Release() override { delete this; }
    bool IsSupported() override { return true; }
    bool IsEnabled() override { return true; }
    bool IsLocked() override { return true; }
  };
  void Release() override { delete this; }
  // The caller becomes the owner of the new status and has to release it.
  int GetStatus(ITCGStatus** status) override {
    *status = new Locked;
    return DEV_OK;
  }
};

TEST_F(Refresh, TcgLocks) {
  const auto status = [] { return static_cast<ISILDevTCGStatus*>(new TcgStatus); };
  const auto info = [](bool isSupported) {
    // The inner lambda is called long after `info` has returned, so it must hold a copy of
    // `isSupported`.
    return [=] { return static_cast<ISILTCGInfo*>(new TcgInfo(isSupported)); };
  };
  // The first drive has a status but no TCG information and counts as locked. For the two SATA
  // drives the information decides: true gives locked, false doesn't. The last has neither.
  FakeDrive nvme, sata(DeviceInterface::SATA), plain(DeviceInterface::SATA), unknown;
  for (FakeDrive* drive : {&nvme, &sata, &plain}) drive->others[kInterfaceLockStatus] = status;
  sata.others[kInterfaceDiskInformation] = info(true);
  plain.others[kInterfaceDiskInformation] = info(false);
  const FakeDrives drives({nvme, sata, plain, unknown});
  drives->UpdateDiskInfo();
  EXPECT_TRUE(drives.Common(0)->IsTCGLocked());
  EXPECT_TRUE(drives.Common(1)->IsTCGLocked());
  EXPECT_FALSE(drives.Common(2)->IsTCGLocked());
  EXPECT_FALSE(drives.Common(3)->IsTCGLocked());
  EXPECT_THAT(LogRecords(), Contains(HasSubstr("Failed to create object [3]")));
}

}  // namespace
