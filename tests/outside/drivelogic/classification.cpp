// Scans that classify files, and how they end.

#include <condition_variable>
#include <mutex>
#include <thread>

#include "Dev/Foun/module_loader.h"
#include "mac/control/control.h"
#include "tests/outside/drivelogic/volume_files.h"
#include "tests/support/macctl.h"
#include "tests/support/patience.h"

namespace {

// The callback is a plain function: results arrive here.
struct Results {
  // Guards the list below, which a scan's thread may extend while a test reads it.
  std::mutex mutex;
  std::condition_variable changed;
  std::vector<CLASSIFY_SCAN_RESULT> all;

  // Waits until the list holds at least that many results, counted from the start of the process,
  // or until kPatience is over. A timeout isn't reported: the caller just gets a shorter list.
  // With 0 the condition holds at once, so it is a plain locked copy.
  std::vector<CLASSIFY_SCAN_RESULT> Await(size_t count) {
    std::unique_lock lock(mutex);
    changed.wait_for(lock, kPatience, [&] { return all.size() >= count; });
    return all;
  }
} results;

void Arrived(CLASSIFY_SCAN_RESULT result) {
  const std::lock_guard lock(results.mutex);
  results.all.push_back(std::move(result));
  results.changed.notify_all();
}

using Totals = std::vector<std::pair<uint64_t, uint64_t>>;  // size and number of files, by type

// Each type must equal its position in the list, so the type can be dropped and a total found by
// index: the first entry has to be type 0, the next type 1.
Totals TotalsOf(const std::vector<CLASSIFY_DETAILS_INFO>& details) {
  Totals totals;
  for (const CLASSIFY_DETAILS_INFO& one : details) {
    EXPECT_EQ(one.type, totals.size());
    totals.emplace_back(one.size, one.files);
  }
  return totals;
}

class Classify : public testing::Test {
 protected:
  Classify() { logic_->SetClassifyScanCallback(Arrived); }

  // Counts the results first, so that an old one can't end the wait: with 3 there, it waits for
  // the 4th. It takes the last as its own, so no other scan may be running. The 1 and 2 come back
  // as used and total space.
  CLASSIFY_SCAN_RESULT Scan(const std::string& path) {
    const size_t before = results.Await(0).size();
    logic_->StartClassifyScan(path, 1, 2);
    return results.Await(before + 1).back();
  }
  // A volume without a kept result gives empty totals, which differ from a list of zeros.
  Totals Known(const std::string& volume) const {
    const Owned<IClassifyResult> result(logic_->GetVolumeClassifyResult(volume));
    return result ? TotalsOf(result->GetDetails()) : Totals();
  }
  // Enough to be still at it when the test goes on.
  static void MakeManyFiles(const fs::path& folder) {
    fs::create_directories(folder);
    for (int i = 0; i < 20000; ++i) std::ofstream(folder / std::to_string(i));
  }

  // Declared before the logic, so it is built first and destroyed last: the library always has its
  // machine.
  const mac::control::TestMachine machine_{{"system", "flash"}};
  Loaded<IDRIVELOGIC> logic_ = LoadDriveLogic();
};

TEST_F(Classify, AContainerIsTheSumOfItsVolumes) {
  const fs::path extra = MountPoint("disk1s6");
  // The modelled volumes may hold files already, so the counts below are compared with this scan.
  const CLASSIFY_SCAN_RESULT before = Scan("disk1");
  MakeFile(Home() / "Pictures/a.JPG", 100);
  MakeFile(extra / "b.png", 10);
  MakeFile(extra / "folder/c.mov", 20);
  MakeFile(extra / "folder/d", 30);
  fs::create_symlink(Home(), extra / "folder/link");

  const CLASSIFY_SCAN_RESULT folder = Scan((extra / "folder").string());
  // Type 1 has the .mov with 20 bytes, type 4 the file without an extension with 30. The link adds
  // nothing.
  EXPECT_EQ(TotalsOf(folder.details), (Totals{{0, 0}, {20, 1}, {0, 0}, {0, 0}, {30, 1}}));
  EXPECT_EQ(Known("disk1s6")[1], std::pair(uint64_t{0}, uint64_t{0}));  // a folder isn't the volume

  EXPECT_EQ(Scan(extra.string()).result, 0);
  EXPECT_EQ(Known("disk1s6"), (Totals{{10, 1}, {20, 1}, {0, 0}, {0, 0}, {30, 1}}));
  // Forgets the scan of the single volume, so that what is known of disk1s6 further down can only
  // come from the scan of its container.
  logic_->ClearClassifyScanResults();

  const CLASSIFY_SCAN_RESULT whole = Scan("disk1");
  EXPECT_EQ(whole.result, 0);
  EXPECT_EQ(whole.path, "disk1");
  EXPECT_EQ(whole.usedSpace, 1u);
  EXPECT_EQ(whole.totalSpace, 2u);
  EXPECT_EQ(whole.files, before.files + 4);
  EXPECT_EQ(whole.folders, before.folders + 2);
  // a.JPG with 100 and b.png with 10 bytes share type 0, so capitals in an extension don't matter
  // and both volumes are added up.
  EXPECT_EQ(TotalsOf(whole.details)[0], std::pair(uint64_t{110}, uint64_t{2}));
  EXPECT_EQ(Known("disk1"), TotalsOf(whole.details));
  EXPECT_EQ(Known("disk1s6"), (Totals{{10, 1}, {20, 1}, {0, 0}, {0, 0}, {30, 1}}));

  EXPECT_EQ(Known("disk2s1"), Totals());
  logic_->ClearClassifyScanResults();
  EXPECT_EQ(Known("disk1"), Totals());
  for (const char* unknown : {"disk9", "/", "/nowhere"}) {
    EXPECT_EQ(Scan(unknown).result, int{DRIVELOGIC_UNKNOWN_VOLUME}) << unknown;
  }
}

TEST_F(Classify, APulledDriveAndASecondScanEndWithACode) {
  MakeManyFiles(MountPoint("disk2s1"));
  logic_->StartClassifyScan("disk2s1", 0, 0);
  // Comes while the first scan is still busy with its 20000 files, and is turned away with a
  // result of its own.
  logic_->StartClassifyScan("disk1", 0, 0);
  std::this_thread::sleep_for(std::chrono::milliseconds(5));
  Macctl("detach flash");
  std::map<std::string, int> codes;
  // Sorted by path, since either result may arrive first.
  for (const CLASSIFY_SCAN_RESULT& one : results.Await(2)) codes[one.path] = one.result;
  EXPECT_EQ(codes.size(), 2u);
  EXPECT_NE(codes["disk2s1"], int{DRIVELOGIC_DONE});
  EXPECT_EQ(codes["disk1"], int{DRIVELOGIC_BUSY});
  Macctl("attach flash");
  EXPECT_EQ(Known("disk2s1"), Totals());
}

TEST_F(Classify, NothingIsToldAfterItsRelease) {
  MakeManyFiles(MountPoint("disk2s1"));
  logic_->StartClassifyScan("disk2s1", 0, 0);
  // Releases the object in the middle of its scan. The library must be unloaded afterwards, so a
  // scan that went on would run in code that is gone.
  logic_ = {};
  EXPECT_EQ(OSAL::LibraryUtilsImplMac::GetModuleLibraryHandle("DRIVELOGIC"), nullptr);
  // Needs a process in which no earlier test has left results, as nothing empties the list.
  EXPECT_TRUE(results.Await(0).empty());
}

}  // namespace
