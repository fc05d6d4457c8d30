// A user doubts his drives, and has them diagnosed and repaired.

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/file.h>
#include <unistd.h>

#include <deque>
#include <fstream>
#include <map>
#include <set>

#include "Dev/Foun/ProductData/drives.h"
#include "mac/disks.h"
#include "mac/machine/machine.h"
#include "tests/support/log_records.h"
#include "tests/support/portable_drive.h"
#include "tests/support/product.h"
#include "tests/support/programs.h"

namespace {

// Runs scans, recoveries and self-tests on drives with modelled damage, and checks both the
// reports and the bytes on the drives. Commands and answers are numbered messages; Diagnosis keeps
// the answers nobody has waited for yet, because progress, endings and refusals can arrive mixed.
// Most tests scan a drive first, since a recovery works on what the last scan has found. Content
// then shows which sectors were written. Tests about waiting slow the clock down so that a hanging
// read lasts in real time too.
enum Command {
  kDiskInfo = 0,
  kFullScan = 1,
  kRecoverFullScan = 2,
  kPause = 3,
  kResume = 4,
  kShortScan = 5,
  kRecoverShortScan = 6,
  kExtendedSelfTest = 7,
  kShortSelfTest = 8,
  kStop = 9,
};
// The values of RESP_TYPE. A pause is also reported by the answer for the end of its run, with
// kPaused as the error.
enum Response {
  kInfo = 0,
  kFullScanEnded = 1,
  kFullScanRecovered = 2,
  kShortScanEnded = 3,
  kShortScanRecovered = 4,
  kSelfTestEnded = 5,
  kBlock = 7,
  kStarted = 8,
  kStopping = 9,
  kRefused = 10,
};
// The values of ERR_TYPE that have a name here. Short scans can also end with 5 or 7, which their
// test gives as plain numbers.
enum Error { kDone = 0, kFailed = 1, kFoundErrors = 2, kStopped = 3, kPaused = 4 };

struct Diagnosis : Product {
  explicit Diagnosis(const std::vector<std::string>& drives)
      : Product(kBesideTheApplication, drives, "DIS") {}

  // The next of this kind; others are kept.
  Json::Value Says(int type) {
    // Answers kept from earlier come first, in the order of their arrival. One that a test leaves
    // unheard is therefore what the next call for its type returns, even if another order has been
    // sent since.
    while (said_[type].empty()) {
      const Json::Value said = Product::Says();
      // Anything but an object is returned at once, whatever type was asked for; the caller's
      // comparison with an error then fails.
      if (!said.isObject()) return said;
      said_[said["RESP_TYPE"].asInt()].push_back(said);
    }
    const Json::Value next = said_[type].front();
    said_[type].pop_front();
    return next;
  }
  // What nobody has asked for.
  size_t Unheard(int type) { return said_[type].size(); }

  void Order(int command, unsigned disk) {
    Json::Value message;
    message["CMD_TYPE"] = command;
    message["DISK_INDEX"] = disk;
    Product::Order(message);
  }
  Json::Value Order(int command, unsigned disk, Response answer) {
    Order(command, disk);
    return Says(answer);
  }

  // Its index, as the feature knows it.
  unsigned IndexOf(const std::string& drive) {
    const std::string model = product::IdentityOf(drive).model;
    for (unsigned disk = 0; disk < 10; ++disk) {
      // Drives are told apart by their model alone, so a test can't use two of the same model.
      // Indexes from 0 to 9 are tried.
      if (Order(kDiskInfo, disk, kInfo)["DISK_INFO"]["MODEL"] == model) return disk;
    }
    throw std::runtime_error("not found: " + drive);
  }

 private:
  std::map<int, std::deque<Json::Value>> said_;  // by RESP_TYPE
};

// "3:1 7:2": the results of blocks.
std::string Text(const Json::Value& blocks) {
  std::string text;
  for (const Json::Value& block : blocks) {
    text += " " + block["BLK_NO"].asString() + ":" + block["EXEC_RESULT"].asString();
  }
  // The leading space is cut off. An empty text has none, and substr(1) would throw for it.
  return text.empty() ? text : text.substr(1);
}

// What a drive holds in its first sectors.
class Content {
 public:
  explicit Content(const std::string& drive)
      : path_(mac::machine::Folder() + "/disks/" + drive + ".img") {}

  void Fill(size_t sectors) const {
    std::string data(sectors * 512, 0);
    // Each sector is filled with one value from 1 to 250: sectors 0 and 250 get 1, and sector 249
    // gets 250. Zero doesn't occur, so a sector overwritten with zeros is noticed.
    for (size_t i = 0; i < data.size(); ++i) data[i] = static_cast<char>(1 + i / 512 % 250);
    // Opened for reading as well as writing, the image keeps its size and whatever lies behind
    // these sectors.
    std::fstream(path_, std::ios::binary | std::ios::in | std::ios::out)
        .write(&data[0], data.size());
  }
  std::set<size_t> Changed(size_t sectors) const {
    std::ifstream file(path_, std::ios::binary);
    std::set<size_t> changed;
    for (size_t sector = 0; sector < sectors; ++sector) {
      // The buffer starts as zeros, so a sector that can't be read from the image counts as
      // changed.
      std::string data(512, 0);
      file.read(&data[0], 512);
      if (data != std::string(512, static_cast<char>(1 + sector % 250))) changed.insert(sector);
    }
    return changed;
  }

 private:
  const std::string path_;
};

class Damaged : public testing::TestWithParam<std::string> {};

// Damage at the start, at the border of two blocks and behind the last one. Sector 5000 is worn
// out, and 99 can be read again by the time of the recovery.
TEST_P(Damaged, IsFoundAndRepairedAndNothingElseChanges) {
  constexpr unsigned kSectors = 88550;
  const std::string drive = GetParam();
  Diagnosis diagnosis({drive});
  Macctl("drive " + drive + " sectors=" + std::to_string(kSectors) +
         " bad=0,99-100,88549 badKept=5000");
  // The service has to learn the new size before the scan.
  diagnosis.Rescan();
  const Content content(drive);
  content.Fill(kSectors);
  const unsigned disk = diagnosis.IndexOf(drive);

  diagnosis.Order(kFullScan, disk, kStarted);
  // A scan that is paused twice must neither lose nor repeat a finding, so the list below has
  // exactly one entry for each bad sector.
  for (int i = 0; i < 2; ++i) {
    diagnosis.Says(kBlock);
    diagnosis.Order(kPause, disk);
    EXPECT_EQ(diagnosis.Says(kFullScanEnded)["ERR_TYPE"], kPaused);
    diagnosis.Order(kResume, disk, kStarted);
  }
  EXPECT_EQ(diagnosis.Says(kFullScanEnded)["ERR_TYPE"], kFoundErrors);
  const Json::Value info = diagnosis.Order(kDiskInfo, disk, kInfo)["DISK_INFO"];
  // Blocks have 100 sectors: 0 and 99 lie in block 0, 100 in block 1, and 5000 in block 50. The
  // last 50 sectors make no block of their own, so 88549 is counted to block 884.
  EXPECT_EQ(Text(info["READ_SCAN_ERR"]), "0:1 0:1 1:1 50:1 884:1");

  // Sector 99 is no longer in the list and can be read again.
  Macctl("drive " + drive + " bad=0,100,88549");
  const Json::Value recovery = diagnosis.Order(kRecoverFullScan, disk, kFullScanRecovered);
  EXPECT_EQ(recovery["ERR_TYPE"], kFoundErrors);
  EXPECT_EQ(Text(recovery["ERR_LIST"]), "0:0 0:0 1:0 50:2 884:0");
  // Sector 99 is reported as 0 but hasn't been written, because it could be read. Sector 5000 was
  // written in vain and is reported as 2.
  EXPECT_EQ(content.Changed(kSectors), (std::set<size_t>{0, 100, 5000, 88549}));
}

INSTANTIATE_TEST_SUITE_P(Drive, Damaged, testing::Values("sata", "usb-sata", "usb-nvme"),
                         DriveName);

// The drive says nothing of sector 5000, with which a block begins, and is pulled the next time
// that it is asked.
TEST(SilentSector, EndsNeitherScanNorRecovery) {
  constexpr unsigned kSectors = 88550;
  Diagnosis diagnosis({"usb-nvme"});
  Macctl("drive usb-nvme sectors=88550 bad=100,5001,88549");
  diagnosis.Rescan();
  const Content content("usb-nvme");
  content.Fill(kSectors);
  const unsigned disk = diagnosis.IndexOf("usb-nvme");
  // The pattern ends in 1388, which is 5000 in hexadecimal.
  const std::string read5000 = "match=88000000000000001388";
  // At this speed, a delay of 100 s takes half a second.
  control::SetClockSpeed(200);
  Macctl("fault drive.slow usb-nvme seconds=100 times=always " + read5000);

  diagnosis.Order(kFullScan, disk);
  EXPECT_EQ(diagnosis.Says(kFullScanEnded)["ERR_TYPE"], kFoundErrors);
  // Blocks 0 to 884 have all been reported, so the silent sector has kept none from being scanned.
  EXPECT_EQ(diagnosis.Unheard(kBlock), 885);
  const Json::Value recovery = diagnosis.Order(kRecoverFullScan, disk, kFullScanRecovered);
  EXPECT_EQ(recovery["ERR_TYPE"], kFoundErrors);
  // Block 50 appears twice: the silent sector 5000 stays unrepaired with 2, and 5001 is repaired.
  // As 5000 isn't among the changed sectors, it wasn't overwritten on suspicion.
  EXPECT_EQ(Text(recovery["ERR_LIST"]), "1:0 50:2 50:0 884:0");
  EXPECT_EQ(content.Changed(kSectors), (std::set<size_t>{100, 5001, 88549}));

  Macctl("fault off");
  Macctl("fault drive.gone usb-nvme " + read5000);
  diagnosis.Order(kFullScan, disk);
  EXPECT_EQ(diagnosis.Says(kFullScanEnded)["ERR_TYPE"], kFailed);
  Macctl("attach usb-nvme");
  diagnosis.Rescan();
  const Json::Value info = diagnosis.Order(kDiskInfo, disk, kInfo)["DISK_INFO"];
  // A scan that failed leaves no findings, not even those of the scan before it.
  EXPECT_EQ(Text(info["READ_SCAN_ERR"]), "");
}

// The drive is busy when the recovery writes. By the time it is ready, the sector holds new data.
TEST(Recovery, LeavesWhatTheFileSystemHasWrittenMeanwhile) {
  constexpr unsigned kSectors = 88550;
  Diagnosis diagnosis({"usb-nvme"});
  Macctl("drive usb-nvme sectors=88550 bad=100");
  diagnosis.Rescan();
  const unsigned disk = diagnosis.IndexOf("usb-nvme");
  diagnosis.Order(kFullScan, disk);
  EXPECT_EQ(diagnosis.Says(kFullScanEnded)["ERR_TYPE"], kFoundErrors);

  // The recovery has to be still trying while the test puts new data on the drive.
  control::SetClockSpeed(1);
  const std::string write = "8A";
  Macctl("fault drive.scsi usb-nvme status=8 times=always match=" + write);
  diagnosis.Order(kRecoverFullScan, disk);
  const auto attempts = [&] {
    const auto sent = SentTo("usb-nvme");
    return std::count_if(sent.begin(), sent.end(),
                         [&](const std::string& command) { return command.substr(0, 2) == write; });
  };
  while (attempts() < 3) std::this_thread::sleep_for(1ms);  // there are no more
  const Content content("usb-nvme");
  // The new data is there before the fault ends. A write that got through afterwards would show up
  // as a change.
  content.Fill(kSectors);
  Macctl("drive usb-nvme bad=");
  Macctl("fault off");
  diagnosis.Says(kFullScanRecovered);
  // The sector can be read now, so a second recovery has nothing left to repair and must not write
  // either.
  EXPECT_EQ(diagnosis.Order(kRecoverFullScan, disk, kFullScanRecovered)["ERR_TYPE"], kDone);
  EXPECT_THAT(content.Changed(kSectors), testing::IsEmpty());
}

// Its successor has damage at the same place, and the service knows nothing of it yet, or all.
TEST(PulledDrive, LeavesItsFindingsToNobody) {
  Diagnosis diagnosis({"usb-sata"});
  Macctl("drive usb-sata sectors=88550 bad=100");
  diagnosis.Rescan();
  const unsigned disk = diagnosis.IndexOf("usb-sata");
  diagnosis.Order(kFullScan, disk);
  EXPECT_EQ(diagnosis.Says(kFullScanEnded)["ERR_TYPE"], kFoundErrors);

  const std::string number = DiskOf("usb-sata");
  Macctl("detach usb-sata");
  Macctl("attach usb-nvme sectors=88550 bad=100");
  // The test needs the successor to have the same disk number; otherwise a mix-up of the two
  // couldn't happen.
  ASSERT_EQ(DiskOf("usb-nvme"), number);
  for (int i = 0; i < 2; ++i) {
    // The first time, the service hasn't looked for drives since the exchange. The second time it
    // has, and the old index still belongs to the pulled drive.
    diagnosis.Order(kRecoverFullScan, disk, kRefused);
    diagnosis.Rescan();
  }
  diagnosis.Order(kRecoverFullScan, diagnosis.IndexOf("usb-nvme"), kFullScanRecovered);
  constexpr char kWrite[] = "8A";
  // The recovery of the successor ends without a write, though its sector 100 is bad too: no scan
  // has found that on this drive.
  for (const std::string& command : SentTo("usb-nvme")) EXPECT_NE(command.substr(0, 2), kWrite);

  Macctl("attach usb-sata");
  diagnosis.Rescan();
  // Back again, the drive has its old index and its findings, and can be repaired.
  EXPECT_EQ(diagnosis.IndexOf("usb-sata"), disk);
  EXPECT_EQ(diagnosis.Order(kRecoverFullScan, disk, kFullScanRecovered)["ERR_TYPE"], kDone);
}

TEST(Commands, ThatWriteNameTheirDrive) {
  Diagnosis diagnosis({"usb-sata"});
  for (const int command : {kRecoverFullScan, kShortScan, kRecoverShortScan}) {
    for (const char* disk :
         {"", R"(,"DISK_INDEX":null)", R"(,"DISK_INDEX":77)", R"(,"DISK_INDEX":256)"}) {
      // The message is written by hand, because Order takes only numbers and always sends an
      // index. Cut down to eight bits, 256 would be 0, so it has to be refused like a missing
      // index. The refusal names 255 in place of a drive.
      diagnosis.Product::Order(
          ParseJson(R"({"CMD_TYPE":)" + std::to_string(command) + disk + "}").value());
      EXPECT_EQ(diagnosis.Says(kRefused)["DISK_INDEX"], 255) << command << disk;
    }
  }
}

// It takes 15 s for each read, and nobody waits for it.
class DyingDrive : public testing::Test {
 protected:
  DyingDrive() {
    Macctl("drive sata sectors=88550 bad=100");
    diagnosis.Rescan();
    disk = diagnosis.IndexOf("sata");
    // This scan runs before the drive slows down, so that the recovery in the first case has a
    // finding to work on.
    diagnosis.Order(kFullScan, disk);
    diagnosis.Says(kFullScanEnded);
    constexpr char kReads[] = "match=25";
    Fault({"drive.slow", "sata", "seconds=15", kReads, "times=always"});
    control::SetClockSpeed(1);
  }

  // Whoever waited for the read would need more.
  Json::Value Promptly(int command, unsigned drive, Response answer) {
    const auto begun = std::chrono::steady_clock::now();
    const Json::Value said = diagnosis.Order(command, drive, answer);
    // The limit lies below the 15 s of a single read. It is measured by the test's own clock, at a
    // speed of 1.
    EXPECT_LT(std::chrono::steady_clock::now() - begun, 10s) << command;
    return said;
  }

  Diagnosis diagnosis{{"sata", "usb-sata"}};
  unsigned disk;
};

TEST_F(DyingDrive, KeepsNobodyWaiting) {
  const unsigned other = diagnosis.IndexOf("usb-sata");
  const struct {
    int command, ending;
    Response end;
    Error error;
  } cases[] = {{kRecoverFullScan, kStop, kFullScanRecovered, kFailed},
               {kExtendedSelfTest, kStop, kSelfTestEnded, kStopped},
               {kFullScan, kStop, kFullScanEnded, kStopped},
               {kFullScan, kPause, kFullScanEnded, kPaused}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.command);
    // The previous case has left the clock at 20.
    control::SetClockSpeed(1);
    diagnosis.Order(c.command, disk);
    std::this_thread::sleep_for(500ms);  // it has begun
    EXPECT_EQ(Promptly(kDiskInfo, disk, kInfo)["DISK_INFO"]["SHORT_EXPECTED_TIME"], 120);
    Promptly(kDiskInfo, other, kInfo);
    Promptly(kFullScan, other, kRefused);
    // The run is ended with index 0, and so is the next one on the other drive. At most one of the
    // two can have that index, so it isn't what selects the run.
    EXPECT_EQ(Promptly(c.ending, 0, kStopping)["ERR_TYPE"], kDone);

    // Another one, which is stopped before it can begin.
    Promptly(kFullScan, other, kStarted);
    Promptly(kStop, 0, kStopping);
    // The hanging read now takes 15 / 20 = 0.75 s, after which both runs can report their ends.
    control::SetClockSpeed(20);
    EXPECT_EQ(diagnosis.Says(c.end)["ERR_TYPE"], c.error);
    EXPECT_EQ(diagnosis.Says(kFullScanEnded)["DISK_INDEX"].asUInt(), other);
    // The answer to this comes after whatever was sent before it, so a second report of an end
    // would have been kept by now and be counted below.
    diagnosis.Order(kDiskInfo, disk, kInfo);
    EXPECT_EQ(diagnosis.Unheard(kFullScanEnded) + diagnosis.Unheard(c.end), 0);
  }
}

TEST_F(DyingDrive, DoesntKeepTheServiceFromEnding) {
  diagnosis.Order(kFullScan, disk, kStarted);
  std::this_thread::sleep_for(500ms);
  EXPECT_TRUE(diagnosis.Ends());
  // An empty log would let the loop below pass without checking anything.
  EXPECT_FALSE(LogRecords().empty());
  for (const std::string& record : LogRecords()) {
    EXPECT_EQ(record.find("doesn't come to its end"), std::string::npos) << record;
  }
}

Json::Value History() {
  const std::string folder = *mac::UserDirectory(mac::Directory::kApplicationSupport);
  const auto text = ReadWholeFile(folder + "/Orvenda/Orvenda Talveron/DIS/DIS_History.txt");
  // A missing or unreadable history gives null, whose size is 0, so the test fails at its
  // assertion on the size.
  return ParseJson(text.value_or("")).value_or(Json::Value())["DIS_HISTORY"];
}

TEST(SelfTest, IsFollowedToItsEnd) {
  Diagnosis diagnosis({"sata"});
  const unsigned disk = diagnosis.IndexOf("sata");
  diagnosis.Order(kShortSelfTest, disk, kStarted);
  const Json::Value passed = diagnosis.Says(kSelfTestEnded);
  EXPECT_EQ(passed["ERR_TYPE"], kDone);
  EXPECT_EQ(passed["SELF_TEST_LOG_LIST"].size(), 1);
  const Json::Value before = History();

  Macctl("fault drive.selftest sata at=5 status=7 lba=1234");
  diagnosis.Order(kShortSelfTest, disk, kStarted);
  const Json::Value failed = diagnosis.Says(kSelfTestEnded);
  EXPECT_EQ(failed["ERR_TYPE"], kFoundErrors);
  EXPECT_EQ(failed["SELF_TEST_LOG_LIST"][0]["FAILING_LBA"], 1234);

  // The home dashboard shows when it was.
  const Json::Value after = History();
  ASSERT_EQ(before.size(), 1);
  // The second test replaces the drive's entry instead of adding one, and only the time moves on.
  ASSERT_EQ(after.size(), 1);
  EXPECT_EQ(after[0]["MN"], product::IdentityOf("sata").model);
  EXPECT_GT(after[0]["Timestamp"].asUInt64(), before[0]["Timestamp"].asUInt64());
}

// Those of short scans, on all volumes.
std::vector<fs::path> TestFiles() {
  std::vector<fs::path> files;
  for (const mac::StatFs& volume : mac::getmntinfo()) {
    std::error_code ignored;
    // With an error code, a volume that can't be listed is passed over. Only the top folder of
    // each volume is searched.
    for (const auto& entry : fs::directory_iterator(volume.f_mntonname, ignored)) {
      const std::string path = entry.path();
      if (path.find("TAL.tmp") != path.npos) files.push_back(path);
    }
  }
  return files;
}

// Its container has three volumes.
TEST(ShortScan, NeedsAVolumeWithRoom) {
  Diagnosis diagnosis({"usb-nvme"});
  const unsigned disk = diagnosis.IndexOf("usb-nvme");
  const struct {
    std::string change;
    int error;
    bool isUsable;
  } cases[] = {
      {"encrypted=1 locked=1", 7, false},
      {"locked=0 readonly=1", 7, false},
      {"readonly=0 free=1000000", 5, true},
  };
  for (const auto& c : cases) {
    for (const mac::Value& volume : Macctl("show disks").items()) {
      const bool isIn = volume["drive"].asString() == "usb-nvme" && volume["volume"].exists();
      // Every volume of the container is changed, or the scan could switch to one that is still
      // usable.
      if (isIn) Macctl("volume " + volume["name"].asString() + " " + c.change);
    }
    Macctl("detach usb-nvme");
    Macctl("attach usb-nvme");
    diagnosis.Rescan();
    const Json::Value info = diagnosis.Order(kDiskInfo, disk, kInfo)["DISK_INFO"];
    EXPECT_EQ(info["AVAIL_VOLUME"], c.isUsable) << c.change;
    EXPECT_EQ(info["ENOUGH_SPACE"], false) << c.change;
    EXPECT_EQ(diagnosis.Order(kShortScan, disk, kShortScanEnded)["ERR_TYPE"], c.error);
  }
}

// Block 884 changes after it was written, and before it is read. The drive is ejected, and somebody
// looks at it when it is back, before it is repaired.
TEST(ShortScan, FindsAndRepairsWhatChangesOnTheDrive) {
  Diagnosis diagnosis({"usb-sata"});
  const unsigned disk = diagnosis.IndexOf("usb-sata");
  diagnosis.Order(kShortScan, disk, kStarted);
  diagnosis.Send("refresh");  // somebody wants to see all drives meanwhile
  // The report on the last block shows that it has been written, so the change below hits data
  // that is still to be read.
  while (diagnosis.Says(kBlock)["RESULT"]["BLK_NO"] != 884) {
  }
  ASSERT_EQ(TestFiles().size(), 1);
  std::fstream file(TestFiles()[0], std::ios::binary | std::ios::in | std::ios::out);
  // The text has seven letters and a final zero, so it replaces the last eight bytes without
  // making the file longer. The flush brings it to the file before the service reads there.
  file.seekp(-8, std::ios::end).write("changed", 8).flush();
  EXPECT_EQ(diagnosis.Says(kShortScanEnded)["ERR_TYPE"], kFoundErrors);
  // An open file would keep the volume from being unmounted.
  file.close();
  const Ended ejected = Started("/usr/sbin/diskutil", {"unmount", DiskOf("usb-sata") + "s1"});
  EXPECT_EQ(ejected.status, 0) << ejected.errors;
  Macctl("detach usb-sata");
  Macctl("attach usb-sata");
  diagnosis.Rescan();
  EXPECT_EQ(Text(diagnosis.Order(kDiskInfo, disk, kInfo)["DISK_INFO"]["INTEG_CHECK_ERR"]), "884:1");

  const Json::Value recovery = diagnosis.Order(kRecoverShortScan, disk, kShortScanRecovered);
  EXPECT_EQ(recovery["ERR_TYPE"], kDone);
  EXPECT_EQ(Text(recovery["ERR_LIST"]), "884:0");
  EXPECT_TRUE(TestFiles().empty());
}

// What a killed service leaves behind goes with the next scan. The user's files stay, and that of a
// service which hasn't ended yet.
TEST(ShortScan, LeavesNothingBehind) {
  Diagnosis diagnosis({"usb-sata"});
  const unsigned disk = diagnosis.IndexOf("usb-sata");
  diagnosis.Order(kShortScan, disk, kStarted);
  diagnosis.Says(kBlock);
  ASSERT_EQ(TestFiles().size(), 1);
  const fs::path volume = TestFiles()[0].parent_path();
  std::ofstream(volume / "ABC123TAL.tmp") << "of a service that was killed";
  std::ofstream(volume / "abc123TAL.tmp") << "the user's";
  // The lock stands for a service that is still running, so it has to be held until the files have
  // been checked.
  const int held = open((volume / "HELD12TAL.tmp").c_str(), O_CREAT | O_RDWR, 0600);
  ASSERT_EQ(flock(held, LOCK_EX), 0);
  Macctl("detach usb-sata");
  EXPECT_EQ(diagnosis.Says(kShortScanEnded)["ERR_TYPE"], kFailed);

  Macctl("attach usb-sata");
  diagnosis.Rescan();
  diagnosis.Order(kShortScan, disk, kStarted);
  diagnosis.Order(kStop, 0, kStopping);
  EXPECT_EQ(diagnosis.Says(kShortScanEnded)["ERR_TYPE"], kStopped);
  // The file with capitals is gone, and so is the one that the pulled drive kept from the
  // interrupted scan. The user's differs from the first only in its small letters.
  EXPECT_THAT(TestFiles(),
              testing::UnorderedElementsAre(volume / "abc123TAL.tmp", volume / "HELD12TAL.tmp"));
  close(held);
}

}  // namespace
