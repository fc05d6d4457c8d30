// Who may use a drive.

#include "Dev/BL/DRIVEINFO/claims.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <random>

#include "mac/clock.h"
#include "mac/control/control.h"
#include "tests/logic/driveinfo/fake_drives.h"
#include "tests/support/patience.h"

using namespace std::chrono_literals;

namespace {

// Serial numbers never repeat within the process, so a record left over from an earlier list can't
// pass for one of the new list. The counter is atomic and doesn't depend on the claims under test.
std::vector<FakeDrive> Numbered(int count) {
  static std::atomic<int> last{0};
  std::vector<FakeDrive> drives(count);
  for (FakeDrive& drive : drives) drive.serialNumber = "S" + std::to_string(++last);
  return drives;
}

class Claims : public testing::Test {
 protected:
  Claims() { mac::control::SetClockSpeed(50); }  // a claim looks again after 50 ms

  // Whether the work waits until `release` has been called.
  static bool WaitsFor(const std::function<void()>& release, const std::function<void()>& work) {
    auto done = std::async(std::launch::async, work);
    // Twice the 50 ms after which a claim looks again: work that hasn't ended by then counts as
    // waiting.
    const bool waited = done.wait_for(100ms) == std::future_status::timeout;
    // Called in either case, because the future's destructor blocks until the work has ended.
    release();
    return waited && done.wait_for(kPatience) == std::future_status::ready;
  }

  const mac::control::TestMachine machine_{{"system"}};
  FakeDrives drives_{Numbered(3)};
};

TEST_F(Claims, ADriveHasOneHolder) {
  DriveClaim first(*drives_, 0);
  ASSERT_TRUE(first);
  EXPECT_TRUE(DriveClaim(*drives_, 1));  // another one is free
  EXPECT_TRUE(WaitsFor([&] { first.GiveBack(); }, [&] { EXPECT_TRUE(DriveClaim(*drives_, 0)); }));

  EXPECT_FALSE(DriveClaim(*drives_, 3));
  // 256 is 0x100; cut down to one byte it would be 0.
  EXPECT_FALSE(DriveClaim(*drives_, 256));  // not drive 0
  EXPECT_EQ(drives_->ReleaseDeviceLock(0), 2);
}

TEST_F(Claims, AllDrivesAndSingleOnesExcludeEachOther) {
  DriveClaim one(*drives_, 0), two(*drives_, 1);
  one.GiveBack();
  // One drive is free again, but the claim on all has to wait for the other as well.
  EXPECT_TRUE(WaitsFor([&] { two.GiveBack(); }, [&] { AllDrivesClaim all(*drives_); }));

  auto all = std::make_optional<AllDrivesClaim>(*drives_);
  EXPECT_TRUE(WaitsFor([&] { all.reset(); }, [&] { EXPECT_TRUE(DriveClaim(*drives_, 2)); }));
}

TEST_F(Claims, ADriveThatHasLeftIsGivenBack) {
  DriveClaim claim(*drives_, 2);
  // The list is empty now, so index 2 is no longer valid when the claim is given back.
  drives_.storage.Put({});
  claim.GiveBack();
  AllDrivesClaim all(*drives_);  // or it waits for ever
}

// After a change of locks, let it run for half a minute under the thread sanitizer:
// CLAIMS_SECONDS=30.
TEST_F(Claims, WhoHoldsADriveSeesNoOther) {
  drives_->UpdateDiskInfo();
  std::atomic<int> seen{0};
  const auto useOne = [&](unsigned drive, int what) {
    DriveClaim claim(*drives_, drive);
    if (!claim) return;
    // The list is replaced only under a claim on all drives, so this serial number has to hold
    // until the record is compared with it.
    const std::string serial = drives_.storage.SerialOf(drive);
    if (what == 0) claim->UpdateOneDiskInfo();
    if (what == 1) claim->UpdateSMARTInfo();
    if (what == 2) claim->UpdateCleanupInfoTargetVolume(L"disk1s1", 1000);
    const auto record = drives_.Common(drive);
    if (serial.empty()) return;  // the list became shorter while we waited
    ASSERT_TRUE(record);
    EXPECT_EQ(record->GetSerialNo(), serial);
    ++seen;
  };
  const auto useAll = [&](unsigned count, int what) {
    AllDrivesClaim claim(*drives_);
    if (what == 0) claim->UpdateVolumeAndPartitionInfo();
    if (what == 1) claim->UpdateDiskInfoHome();
    if (what != 2) return;
    // List and records change under the same claim. Otherwise another thread could find a new
    // serial number beside an old record.
    drives_.storage.Put(Numbered(count));
    drives_->UpdateDiskInfo();
  };
  // These calls are made without a claim, while other threads update the records.
  const auto look = [&](unsigned drive) {
    drives_->SetIsOrvendaSSD(drive, true);
    drives_->SetArrangedDiskIndex(drive);
    // Keeps the list from growing as long as the test runs.
    if (drives_->GetArrangedDiskIndex().size() > 8) drives_->ResetArrangedDiskIndexVec();
    Owned<ISICommon>(drives_->GetNewSmartInfo_Common(drive));
    drives_->GetDevPath(drive);
  };

  const char* given = getenv("CLAIMS_SECONDS");
  const std::chrono::seconds length(given ? std::stoi(given) : 1);
  std::vector<std::future<void>> threads;
  for (int seed = 0; seed < 8; ++seed) {
    threads.push_back(std::async(std::launch::async, [&, seed] {
      std::mt19937 random(seed);
      const auto end = std::chrono::steady_clock::now() + length;
      while (std::chrono::steady_clock::now() < end) {
        // Up to 7, while the list has between one and eight drives, so some claims are for drives
        // that don't exist.
        const unsigned drive = random() % 8;
        const int what = random() % 4;
        if (random() % 8 == 0) {
          useAll(drive + 1, what);
        } else if (what == 3) {
          look(drive);
        } else {
          useOne(drive, what);
        }
      }
    }));
  }
  for (auto& thread : threads) thread.get();
  // If every claim had been refused, nothing would have been compared.
  EXPECT_GT(seen, 0);
}

}  // namespace
