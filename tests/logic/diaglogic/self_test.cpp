#include <thread>

#include "mac/control/control.h"
#include "tests/logic/diaglogic/played_disks.h"

namespace {

constexpr int kDone = 1, kFailed = 6;

// A disk that needs some polls for a test, and enters the outcome in its log only then.
struct TestingDisk : PlayedDisk {
  TestingDisk() : PlayedDisk(1000) {
    selfTest = [this] { return new Object(*this); };
  }

  struct Object : ISILDevSmartSelfTest {
    explicit Object(TestingDisk& disk) : disk(disk) {}
    void Release() override { delete this; }
    int Execute(eSelfTestMode) override {
      disk.begun = true;
      if (disk.stopped != nullptr) disk.stopped->Stop();
      return kDone;
    }
    int AbortTest() override {
      if (!disk.aborts) return kFailed;
      disk.isAborted = true;
      return kDone;
    }
    int GetLatestExeStatus(unsigned char& status) override {
      if (disk.lostQuestions.erase(kLog) != 0) return kFailed;
      if (disk.isAborted && disk.looksBefore-- == 0) disk.logged = 1;
      if (disk.logged >= 0) status = static_cast<unsigned char>(disk.logged);
      return kDone;
    }
    int GetProgPercentage(unsigned char& percent) override {
      if (disk.lostQuestions.count(++disk.question) != 0) return kFailed;
      return percent = 40, kDone;
    }
    int GetLogCount() override { return 21; }
    int GetLogList(std::vector<ZOR_SelfTest_LogData>&) override { return kDone; }
    int GetExpectedTime(unsigned&, unsigned&) override { return kDone; }
    bool IsTestInProgress() override {
      if (++disk.poll == disk.lostAnswer) return false;
      if (disk.poll <= disk.polls) return true;
      disk.logged = disk.outcome;
      return false;
    }
    TestingDisk& disk;
  };

  int polls = 3, lostAnswer = 0;
  static constexpr int kLog = 0;
  std::set<int> lostQuestions;  // for the progress, by their numbers; and `kLog`
  int logged = 0;  // status of the newest entry; at first that of an earlier test, which has passed
  int outcome = 0;
  bool aborts = true, isAborted = false;
  int looksBefore = 0;         // at the log, until it has the abort
  DIS_Run* stopped = nullptr;  // as soon as its test has begun

  std::atomic<bool> begun = false;
  int poll = 0, question = 0;
};

struct SelfTest : testing::Test {
  SelfTest() { mac::control::SetClockSpeed(1000); }
  const mac::control::TestMachine machine;
  TestingDisk disk;
  const Diagnosis diagnosis{{&disk}};
  DIS_Run run{0};
};

TEST_F(SelfTest, OnlyATestThatHasEndedHasAResult) {
  const struct {
    int lostAnswer, earlier, outcome, result;
  } cases[] = {
      {0, 0, 0, DIS_COMPLETED}, {0, 0, 7, DIS_COMPLETED},
      {2, 0, 7, DIS_COMPLETED},  // the entry of the test before says that all is well
      {0, 0, 1, DIS_STOPPED},    // by another program
      {0, 0, 2, DIS_STOPPED},    // the Mac has slept
      {0, -1, -1, DIS_FAILED},   // the log stays empty
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.lostAnswer << " " << c.outcome);
    disk.poll = 0;
    disk.lostAnswer = c.lostAnswer;
    disk.logged = c.earlier;
    disk.outcome = c.outcome;
    EXPECT_EQ(diagnosis->ExecSelfTest(run, SELF_TEST_SHORT), c.result);
    uint8_t status = 0xFF;
    diagnosis->GetLatestExeResult(0, status);
    if (c.result == DIS_COMPLETED) {
      EXPECT_EQ(status, c.outcome);
    }
  }
}

// It may have taken hours.
TEST_F(SelfTest, OneLostAnswerIsNoFailure) {
  for (const std::set<int>& lost : std::vector<std::set<int>>{{1, 3, 5}, {disk.kLog}, {2, 3}}) {
    disk.poll = disk.question = 0;
    disk.lostQuestions = lost;
    const bool isFailure = lost == std::set{2, 3};
    EXPECT_EQ(diagnosis->ExecSelfTest(run, SELF_TEST_SHORT), isFailure ? DIS_FAILED : DIS_COMPLETED)
        << *lost.begin();
  }
}

// The one who follows a test always comes back. Whether the drive has given up, too, is the answer.
TEST_F(SelfTest, AStopEndsItWhateverTheDriveSays) {
  for (const bool aborts : {true, false}) {
    DIS_Run endless(0);
    disk.polls = 1 << 30;
    disk.aborts = aborts;
    disk.begun = false;
    int result = 0;
    std::thread test([&] { result = diagnosis->ExecSelfTest(endless, SELF_TEST_EXTENDED); });
    while (!disk.begun) std::this_thread::yield();
    EXPECT_EQ(diagnosis->ExecAbortSelfTest(endless), aborts ? 1 : 2);
    test.join();
    EXPECT_EQ(result, aborts ? DIS_STOPPED : DIS_FAILED);
  }
}

TEST_F(SelfTest, AStopIsNoFailure) {
  const struct {
    int polls, looksBefore, result;
  } cases[] = {{0, 0, DIS_COMPLETED},  // it has passed by then
               {1 << 30, 2, DIS_STOPPED}};
  for (const auto& c : cases) {
    DIS_Run stopped(0);
    disk.stopped = &stopped;
    disk.polls = c.polls;
    disk.looksBefore = c.looksBefore;
    EXPECT_EQ(diagnosis->ExecSelfTest(stopped, SELF_TEST_SHORT), c.result) << c.polls;
  }
}

TEST_F(SelfTest, AStopBeforeItsBeginningKeepsItFromTheDrive) {
  EXPECT_EQ(diagnosis->ExecAbortSelfTest(run), 1);
  EXPECT_EQ(diagnosis->ExecSelfTest(run, SELF_TEST_SHORT), DIS_STOPPED);
  EXPECT_FALSE(disk.begun);
}

}  // namespace
