// SMART self-tests. The drive tests itself; who started it asks once a second how far it is, and
// reads the outcome in the drive's log.

#include "Dev/BL/DIAGLOGIC/diagnosis_manager.h"
#include "Dev/Foun/boundary.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "mac/clock.h"

namespace {

constexpr int kDone = 1;
constexpr uint8_t kNoStatus = 0xFF;

// By the host, or by a reset, as when the Mac sleeps.
bool IsAborted(uint8_t status) { return status == 1 || status == 2; }

// A test that the drive has begun.
class RunningTest {
 public:
  RunningTest(ISILDevSmartSelfTest& drive, eDIAGLOGIC_SelfTestOp kind, const DIS_Run& run,
              const Reports& reports)
      : drive_(drive), kind_(kind), run_(run), reports_(reports) {}

  // `status` is that of the drive's log entry, and means nothing after DIS_FAILED.
  eDIS_Result Follow(uint8_t& status) {
    // A lost answer reads as a failure, or as a test that has ended. So it has to be given twice.
    for (int ended = 0, failed = 0; ended < 2;) {
      mac::Sleep(std::chrono::seconds(1));
      // When the test has already ended there is nothing to abort, and the loop goes on to its
      // ordinary outcome.
      if (run_.IsStopped() && drive_.IsTestInProgress()) return Abort(status);
      const int result = TellProgress();
      // Changes neither count: the drive has answered, but has no percentage to give.
      if (result == kNoValueYet) continue;
      if (result == kDone) {
        failed = 0;
        // A test still in progress sets the count back to 0. A failed answer in between doesn't:
        // ended, failed, ended is enough to leave the loop. Two failures with no good answer
        // between them give up.
        ended = drive_.IsTestInProgress() ? 0 : ended + 1;
      } else if (++failed == 2) {
        LogFailure(L"Failed to get progress. Submode =", result);
        return DIS_FAILED;
      }
    }

    const int result = ReadStatus(status);
    // Holds without a stop by the user too, as after a reset.
    if (result == kDone && IsAborted(status)) return DIS_STOPPED;
    if (percent_ != 100) reports_.Progress(100);
    if (result == kDone && status != kNoStatus) return DIS_COMPLETED;
    LogFailure(L"Failed to get latest execute status. Submode =", result);
    return DIS_FAILED;
  }

  void LogFailure(const wchar_t* text, int result) const {
    TP_LOG_AS("ExecSelfTest", kModule, Failure, text << kind_ << L", Err =" << result);
  }

 private:
  static constexpr int kNoValueYet = 9;

  int TellProgress() {
    // Starts from the last value, and only a changed one is passed on, so the same percentage
    // isn't reported every second.
    uint8_t percent = percent_;
    const int result = drive_.GetProgPercentage(percent);
    if (result == kDone && percent != percent_) reports_.Progress(percent_ = percent);
    return result;
  }

  // An empty log leaves kNoStatus.
  int ReadStatus(uint8_t& status) {
    status = kNoStatus;
    const int result = drive_.GetLatestExeStatus(status);
    // One more try after a failure; its result is the one that counts.
    return result == kDone ? result : drive_.GetLatestExeStatus(status);
  }

  // Only the log says that it was this test, and that it has ended. It may do so a moment later.
  eDIS_Result Abort(uint8_t& status) {
    const wchar_t* failure = L"Failed to abort SMART Self Test";
    const bool isSent = drive_.AbortTest() == kDone;
    // Up to three looks, a second apart. If the drive refused the abort there is none, and the
    // first message is logged; otherwise the last look chooses it.
    for (int looks = 0; isSent && looks < 3; ++looks) {
      if (looks > 0) mac::Sleep(std::chrono::seconds(1));
      const bool isRead = ReadStatus(status) == kDone;
      if (isRead && IsAborted(status)) return DIS_STOPPED;
      failure =
          isRead ? L"Self Test is not aborted normally" : L"Failed to get SMART Self Test result";
    }
    TP_LOG_AS("ExecAbortSelfTest", kModule, Failure, failure);
    return DIS_FAILED;
  }

  ISILDevSmartSelfTest& drive_;
  const eDIAGLOGIC_SelfTestOp kind_;
  const DIS_Run& run_;
  const Reports& reports_;
  uint8_t percent_ = 0;
};

}  // namespace

int DiagnosisManager::ExecSelfTest(DIS_Run& run, eDIAGLOGIC_SelfTestOp kind) {
  // From here on `ExecAbortSelfTest` waits. So failures inside the body only return from the
  // lambda, and the lines after it set the final state.
  run.test = DIS_Run::RUNNING;
  const int result = AtBoundary(kModule, __func__, DIS_FAILED, [&]() -> int {
    // A stop that came before the start: the drive isn't asked to begin, and the run counts as
    // aborted.
    if (run.IsStopped()) return DIS_STOPPED;
    const auto index = Find(run.disk, "ExecSelfTest");
    if (!index) return DIS_FAILED;
    const auto drive = Make<ISILDevSmartSelfTest>(*index);
    if (!drive) {
      TP_LOG_AS("ExecSelfTest", kModule, Failure, L"Failed to create ZOR");
      return DIS_FAILED;
    }

    RunningTest test(*drive, kind, run, reports_);
    const int begun =
        drive->Execute(kind == SELF_TEST_SHORT ? ISILDevSmartSelfTest::SELF_TEST_SHORT
                                               : ISILDevSmartSelfTest::SELF_TEST_EXTENDED);
    if (begun != kDone) {
      test.LogFailure(L"Failed to execute SMART Self Test. Submode =", begun);
      return DIS_FAILED;
    }
    uint8_t status = 0;
    const eDIS_Result result = test.Follow(status);
    // After a failure the status means nothing, and the one from an earlier test is kept.
    if (result != DIS_FAILED) {
      With(run.disk, [&](Findings& findings) { findings.testStatus = status; });
    }
    return result;
  });

  // The waiting side tests `run.test` under the same mutex. Without it the change could fall
  // between its test and its sleep, and the notification would be lost.
  const std::lock_guard lock(mutex_);
  run.test = result == DIS_STOPPED ? DIS_Run::ABORTED : DIS_Run::ENDED;
  testEnded_.notify_all();
  return result;
}

// Sends nothing to the drive itself. It sets the stop, which `Follow` notices within about a
// second on the thread of `ExecSelfTest`, and waits for that one to finish. So it has to be called
// from another thread.
int DiagnosisManager::ExecAbortSelfTest(DIS_Run& run) {
  constexpr std::chrono::minutes kPatience{1};
  run.Stop();
  std::unique_lock lock(mutex_);
  mac::AwaitOther(testEnded_, lock, kPatience, [&] { return run.test != DIS_Run::RUNNING; });
  // 1 when no test was begun or it was aborted. 2 when it ended otherwise, which includes a
  // failure, or is still running after the minute.
  return run.test == DIS_Run::NOT_BEGUN || run.test == DIS_Run::ABORTED ? 1 : 2;
}

void DiagnosisManager::GetSelfTestLogData(unsigned disk, std::vector<DIS_SelfTestLog>& log) {
  AtBoundary(kModule, __func__, [&] {
    const auto index = Find(disk, "GetSelfTestLogData");
    const auto drive = index ? Make<ISILDevSmartSelfTest>(*index) : nullptr;
    // Without a drive the caller's list stays as it was; when the log can't be read it is left
    // empty.
    if (!drive) return;
    std::vector<ISILDevSmartSelfTest::ZOR_SelfTest_LogData> entries;
    log.clear();
    if (drive->GetLogList(entries) != kDone) {
      TP_LOG_AS("GetSelfTestLogData", kModule, Failure, L"Failed to getT log data");
      return;
    }
    for (const auto& entry : entries) {
      log.push_back({static_cast<uint32_t>(entry.testType), entry.status, entry.lifeTimestamp,
                     entry.failingLBA});
    }
  });
}

void DiagnosisManager::GetSelfTestExpTime(unsigned disk, unsigned& shortTest,
                                          unsigned& extendedTest) {
  AtBoundary(kModule, __func__, [&] {
    const auto index = Find(disk, "GetSelfTestExpTime");
    const auto drive = index ? Make<ISILDevSmartSelfTest>(*index) : nullptr;
    // Without a drive both times keep the values the caller gave them.
    if (drive && drive->GetExpectedTime(shortTest, extendedTest) != kDone) {
      TP_LOG_AS("GetSelfTestExpTime", kModule, Failure, L"Failed to get the expected time");
    }
  });
}

void DiagnosisManager::GetLatestExeResult(unsigned disk, uint8_t& status) {
  // 0 also for a drive that has had no test, since `With` creates empty findings for it.
  status = With(disk, [](const Findings& findings) { return findings.testStatus; });
}
