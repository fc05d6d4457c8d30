/*
 * Checks a read scan, and the recovery that follows it, against simulated disks whose bad, silent
 * and worn sectors each test chooses. A Diagnosis scans first and keeps its findings for each
 * drive; Recover works on those findings, so a recovery test has to scan before. The disk calls
 * its meanwhile hook with the commands: 0 lets one go on, another value becomes its answer. The
 * same hook counts commands, pauses or stops a run, or takes the drive away in the middle. What
 * recovery has overwritten is then read from the disk's written.
 */
#include "tests/logic/diaglogic/played_disks.h"

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;

// At the start, at the border of a block, in a row, and behind the last whole block.
const Sectors kBad = {0, 142, 143, 500, 501, 999};

PlayedDisk Damaged() {
  PlayedDisk disk(1000);
  disk.bad = {kBad.begin(), kBad.end()};
  return disk;
}

// Also between the single sectors of a read that has failed, and while a silent one is asked: the
// read that goes on then is the last. The second time the disk allows reads of another length. The
// block in which the pause was is told as a whole.
TEST(ReadScan, FindsTheSameHoweverItIsPaused) {
  // Static, so that the callback can use it without a capture. It therefore outlives a round and
  // is cleared in each.
  static std::set<unsigned> damaged;
  int pausedAfter = 0;
  // Each round pauses one read later than the round before, until a scan completes without having
  // been paused.
  for (bool wasPaused = true; wasPaused; ++pausedAfter) {
    PlayedDisk disk = Damaged();
    disk.silent = {700};
    Diagnosis diagnosis({&disk});
    damaged.clear();
    diagnosis->SetGUIBlockUpdateCallbackFunc([](DIS_ExecResult block) {
      if (block.state == DIS_ExecResult::DAMAGED) damaged.insert(block.block);
    });
    DIS_Run first(0);
    first.SetReadScanRange(disk.sectors, 0);
    int reads = 0;
    disk.meanwhile = [&] {
      if (reads++ == pausedAfter) first.Pause();
      return 0;
    };
    const int result = diagnosis.Scan(first);
    wasPaused = result == DIS_PAUSED;
    if (wasPaused) {
      // The second run goes on counting in the same variable. It is past pausedAfter by then, so
      // the hook doesn't pause again.
      EXPECT_EQ(reads, pausedAfter + 1);
      disk.atOnce = 23;
      DIS_Run second(0);
      second.SetReadScanRange(disk.sectors, first.GetStartLBA());
      ASSERT_EQ(diagnosis.Scan(second), DIS_COMPLETED);
    } else {
      ASSERT_EQ(result, DIS_COMPLETED);
    }
    ASSERT_THAT(diagnosis.Found(), ElementsAre(0, 142, 143, 500, 501, 700, 999)) << pausedAfter;
    // The numbers are those of seven blocks with 1000 / 7 = 142 sectors, the last one taking the 6
    // left over: 143 lies in block 1, 500 in 3, 700 in 4, and 999 in 6 rather than 7. Both runs
    // add to the set.
    ASSERT_THAT(damaged, ElementsAre(0, 1, 3, 4, 6)) << "paused after " << pausedAfter;
  }
  EXPECT_GT(pausedAfter, 100);
}

// A range that doesn't divide, one that is shorter than the number of blocks, and none.
TEST(ReadScan, ReadsTheWholeRangeInBlocks) {
  static std::vector<unsigned> told;
  for (const unsigned sectors : {1000, 885, 3, 0}) {
    PlayedDisk disk(sectors);
    // The last sector shows whether the remainder is read: 885 is 7 * 126 + 3, so 884 lies behind
    // seven equal blocks and still has to count as block 6.
    if (sectors != 0) disk.bad = {sectors - 1};
    Diagnosis diagnosis({&disk});
    diagnosis->SetGUIBlockUpdateCallbackFunc(
        [](DIS_ExecResult block) { told.push_back(block.block * 10 + block.state); });
    told.clear();
    DIS_Run run(0);
    run.SetReadScanRange(sectors, 0);
    EXPECT_EQ(diagnosis.Scan(run, 7), sectors ? DIS_COMPLETED : DIS_FAILED);
    // Without sectors there is no last one; sectors - 1 would wrap around.
    if (sectors == 0) continue;
    EXPECT_EQ(diagnosis.Found(), Sectors{sectors - 1});
    EXPECT_EQ(diagnosis.Errors()[0].block, 6);
    if (sectors > 7) {
      EXPECT_THAT(told, ElementsAre(0, 10, 20, 30, 40, 50, 61));
    }
  }
}

TEST(ReadScan, TellsHowFarItIs) {
  static std::vector<unsigned> told;
  PlayedDisk disk(1000);
  Diagnosis diagnosis({&disk});
  diagnosis->SetProgressCallbackFunc([](uint8_t percent) { told.push_back(percent); });
  EXPECT_EQ(diagnosis.Scan(), DIS_COMPLETED);
  // Blocks are counted here, not sectors: four of seven give 57, while 4 * 142 of 1000 sectors
  // would give 56.
  EXPECT_THAT(told, ElementsAre(14, 28, 42, 57, 71, 85, 100));
}

TEST(ReadScan, OneLostAnswerCostsNothing) {
  for (const int read : {1, 2, 3, 20}) {
    PlayedDisk disk = Damaged();
    Diagnosis diagnosis({&disk});
    int reads = 0;
    disk.meanwhile = [&] { return reads++ == read ? SCAN_UNREACHABLE : 0; };
    EXPECT_EQ(diagnosis.Scan(), DIS_COMPLETED) << read;
    EXPECT_EQ(diagnosis.Found(), kBad) << read;
  }
}

TEST(ReadScan, ADriveThatNoLongerAnswersEndsIt) {
  for (const int read : {0, 1, 2, 3, 20}) {
    PlayedDisk disk = Damaged();
    Diagnosis diagnosis({&disk});
    int reads = 0;
    disk.meanwhile = [&] { return reads++ >= read ? SCAN_UNREACHABLE : 0; };
    EXPECT_EQ(diagnosis.Scan(), DIS_FAILED) << read;
    // Silence of the whole drive is no evidence against a sector, so a scan that fails leaves no
    // findings to overwrite later.
    EXPECT_THAT(diagnosis.Found(), IsEmpty()) << read;
    // At most three commands go unanswered before the scan gives up.
    EXPECT_LE(reads, read + 3) << read;
  }
}

TEST(ReadScan, AStopCountsFromTheBeginningOn) {
  PlayedDisk disk = Damaged();
  Diagnosis diagnosis({&disk});
  DIS_Run run(0);
  run.SetReadScanRange(disk.sectors, 0);
  // Both requests come before the scan begins. It must not reset them, and the stop outweighs the
  // later pause.
  run.Stop();
  run.Pause();
  int reads = 0;
  disk.meanwhile = [&] { return ++reads, 0; };
  EXPECT_EQ(diagnosis.Scan(run), DIS_STOPPED);
  EXPECT_LE(reads, 1);
}

TEST(ReadScan, FindsOutHowMuchTheDiskGivesAtOnce) {
  PlayedDisk disk = Damaged();
  Diagnosis diagnosis({&disk});
  int refused = 2;
  // Refuses the first two commands only. They must not turn into bad sectors.
  disk.meanwhile = [&] { return refused-- > 0 ? SCAN_FAILED : 0; };
  EXPECT_EQ(diagnosis.Scan(), DIS_COMPLETED);
  EXPECT_EQ(diagnosis.Found(), kBad);

  disk.meanwhile = [] { return SCAN_FAILED; };
  EXPECT_EQ(diagnosis.Scan(), DIS_FAILED);
}

// Since the scan, sector 0 has been written; 500 is worn out; 999 refuses.
TEST(Recovery, OverwritesWhatStillCantBeReadAndNothingElse) {
  PlayedDisk disk = Damaged();
  Diagnosis diagnosis({&disk});
  ASSERT_EQ(diagnosis.Scan(), DIS_COMPLETED);
  disk.bad.erase(0);
  disk.worn = {500};
  EXPECT_EQ(diagnosis.Recover(), DIS_NOT_CURED);
  EXPECT_THAT(disk.written, ElementsAre(142, 143, 500, 501, 999));
  std::vector<unsigned> states;
  for (const auto& error : diagnosis.Errors()) states.push_back(error.state);
  // State 3 stands for a sector that can be read again, including sector 0, which needed no write;
  // 2 is the worn 500, which stays in the list.
  EXPECT_THAT(states, ElementsAre(3, 3, 3, 2, 3, 3));

  diagnosis->RemoveRecoveredErr(0, true);
  EXPECT_THAT(diagnosis.Found(), ElementsAre(500));
  disk.worn.clear();
  EXPECT_EQ(diagnosis.Recover(), DIS_COMPLETED);
  EXPECT_THAT(disk.bad, IsEmpty());
}

// Whatever comes between is seen before the next write. Each sector takes three commands.
TEST(Recovery, EndsWhenTheDriveLeavesOrTheUserStopsIt) {
  enum Event { kLeaves, kComesBack, kIsStopped };
  for (int command = 0; command < 9; ++command) {
    for (const Event event : {kLeaves, kComesBack, kIsStopped}) {
      SCOPED_TRACE(testing::Message() << command << " " << event);
      PlayedDisk disk = Damaged(), returned = Damaged();
      returned.path = "entry_id:2,";
      Diagnosis diagnosis({&disk});
      ASSERT_EQ(diagnosis.Scan(), DIS_COMPLETED);
      DIS_Run run(0);
      int commands = 0;
      disk.meanwhile = [&] {
        if (commands++ != command) return 0;
        if (event == kLeaves) disk.isThere = false;
        // The same drive under a new path is another device to the run, so it fails as if the
        // drive had left.
        if (event == kComesBack) diagnosis.storage.disks[0] = &returned;
        if (event == kIsStopped) run.Stop();
        return 0;
      };
      EXPECT_EQ(diagnosis->RecovReadScanErr(run), event == kIsStopped ? DIS_STOPPED : DIS_FAILED);
      // The event falls into a command that still succeeds, so a write under way counts: command 0
      // gives 0, command 1 gives 3 / 3 = 1, and command 3 gives 5 / 3 = 1, as the second sector
      // has only been read.
      EXPECT_EQ(disk.written.size(), (command + 2) / 3);
    }
  }
}

// Of a whole physical sector the drive says nothing, each time that it is asked. The reads around
// it are as long as ever.
TEST(Recovery, PassesOverSilentSectors) {
  // Eight sectors at the beginning, in the middle and at the very end, 992 to 999.
  for (const uint64_t first : {0, 304, 992}) {
    SCOPED_TRACE(first);
    PlayedDisk disk(1000);
    disk.bad = {142, 500, 501};
    for (uint64_t lba = first; lba < first + 8; ++lba) disk.silent.insert(lba);
    Diagnosis diagnosis({&disk});
    int commands = 0;
    disk.meanwhile = [&] { return ++commands, 0; };
    ASSERT_EQ(diagnosis.Scan(), DIS_COMPLETED);
    // Asking for each sector singly would take 1000 commands.
    EXPECT_LT(commands, 200);
    EXPECT_EQ(diagnosis.Found().size(), 11);

    EXPECT_EQ(diagnosis.Recover(), DIS_NOT_CURED);
    EXPECT_THAT(disk.written, ElementsAre(142, 500, 501));
    diagnosis->RemoveRecoveredErr(0, true);
    EXPECT_THAT(diagnosis.Found(), ElementsAreArray(disk.silent));
  }
}

// The first command reads the sector, the second writes it, the third reads it again.
TEST(Recovery, EndsWhenTheDriveNoLongerAnswers) {
  for (const int command : {0, 1, 2}) {
    PlayedDisk disk = Damaged();
    Diagnosis diagnosis({&disk});
    ASSERT_EQ(diagnosis.Scan(), DIS_COMPLETED);
    int commands = 0;
    disk.meanwhile = [&] { return commands++ >= command ? SCAN_UNREACHABLE : 0; };
    EXPECT_EQ(diagnosis.Recover(), DIS_FAILED) << command;
    // Only with 2 has the write been answered; one that gets no answer leaves nothing written.
    EXPECT_EQ(disk.written.size(), command / 2);
    EXPECT_LE(commands, command + 2);
  }
}

TEST(Recovery, LeavesADriveAloneWhoseSectorsHaveAnotherSizeNow) {
  PlayedDisk disk = Damaged();
  Diagnosis diagnosis({&disk});
  ASSERT_EQ(diagnosis.Scan(), DIS_COMPLETED);
  // The findings are sector numbers. With 4096 bytes each, number 142 begins at byte 581632, so a
  // write would hit other data.
  disk.sectorSize = 4096;
  EXPECT_EQ(diagnosis.Recover(), DIS_FAILED);
  EXPECT_THAT(disk.written, IsEmpty());
}

TEST(Recovery, EachDriveHasItsOwnFindings) {
  PlayedDisk damaged = Damaged(), other(2000);
  Diagnosis diagnosis({&damaged, &other});
  ASSERT_EQ(diagnosis.Scan(0), DIS_COMPLETED);
  ASSERT_EQ(diagnosis.Scan(1), DIS_COMPLETED);
  EXPECT_EQ(diagnosis.Recover(1), DIS_COMPLETED);
  EXPECT_THAT(other.written, IsEmpty());
  EXPECT_EQ(diagnosis.Recover(0), DIS_COMPLETED);
  EXPECT_THAT(damaged.written, ElementsAreArray(kBad));
}

}  // namespace
