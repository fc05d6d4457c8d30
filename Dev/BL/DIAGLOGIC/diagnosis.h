// The diagnosis manager tells how sound a drive is, in three ways: it reads every sector, it writes
// a large file and reads it back, or it has the drive test itself. What the first two find can be
// repaired.
//
//   const auto manager = LoadObject<CreateDiagnosisFunction>("DIAGLOGIC", "GetNewDIAGLOGIC");
//   manager->SetZOR(drives, storage);
//   DIS_Run run(disk);
//   run.SetReadScanRange(sectors, 0);
//   if (manager->ExecReadScan(run, 885) == DIS_COMPLETED) manager->GetReadScanErrStatus(disk, bad);
//
// A drive is named by its index. What a scan leaves behind belongs to this index, as long as the
// manager lives.
//
// One thread at a time runs scans, recoveries and tests, which take up to hours. All that answers
// at once may be asked by any other thread meanwhile.

#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

class ISILDevIndexList;
class ISILManager;

// What became of an operation.
enum eDIS_Result : int32_t {
  DIS_COMPLETED = 1,
  DIS_FAILED = 2,     // it could not be carried out, or not to its end
  DIS_NOT_CURED = 3,  // recoveries: some of it stayed as it was
  DIS_PAUSED = 4,     // read scans: the run begins there the next time
  DIS_STOPPED = 5,
};

// The state of one place on a drive. A scan divides what it looks at into equal blocks.
struct DIS_ExecResult {
  enum eState : uint32_t {
    SOUND = 0,
    DAMAGED = 1,    // sectors that can't be read, or data that has changed
    NOT_CURED = 2,  // the last recovery has failed
    CURED = 3,
    WRITTEN = 4,  // told while a file is written, never listed
  };
  uint64_t LBA = 0;  // the bad sector, in lists of read scans
  uint32_t block = 0;
  uint32_t state = SOUND;
};

// An entry of a drive's own log of self-tests.
struct DIS_SelfTestLog {
  uint32_t option = 0;  // 0 short test, 1 extended test, else another one
  // As ATA defines it: 0 passed, 1 and 2 aborted, 15 running, else why it failed.
  uint8_t status = 0;
  uint64_t powerOnHours = 0;
  uint64_t failingLBA = 0;
};

enum eDIAGLOGIC_SelfTestOp : uint32_t { SELF_TEST_SHORT = 0, SELF_TEST_EXTENDED = 1 };

// One scan, recovery or self-test of a drive. It can be stopped before it has begun. Its owner
// keeps it until the operation has returned.
class DIS_Run {
 public:
  explicit DIS_Run(unsigned disk) : disk(disk) {}

  // For a read scan, before it starts: from sector `start` to the one before `end`.
  void SetReadScanRange(uint64_t end, uint64_t start) { end_ = end, start_ = start; }
  uint64_t GetRangeEnd() const { return end_; }
  uint64_t GetStartLBA() const { return start_; }  // after a pause: the first sector not yet read

  // From any thread. They return at once; the operation ends after the drive command or the part of
  // the file that it has in hand.
  void Stop() { stop_ = true; }
  void Pause() { pause_ = true; }  // for read scans alone

  bool IsStopped() const { return stop_; }
  bool IsPaused() const { return pause_; }
  bool IsInterrupted() const { return IsStopped() || IsPaused(); }

  const unsigned disk;

  // How far the drive's own test is. Kept by the manager.
  enum eTest { NOT_BEGUN, RUNNING, ABORTED, ENDED };
  std::atomic<eTest> test = NOT_BEGUN;

 private:
  uint64_t start_ = 0, end_ = 0;
  std::atomic<bool> stop_ = false, pause_ = false;
};

class IDIS {
 public:
  virtual ~IDIS() = default;
  virtual void Release() = 0;

  // Before everything else. The objects stay their owner's, who keeps them until Release.
  virtual void SetZOR(const ISILDevIndexList* drives, const ISILManager* storage) = 0;

  // Asks the drive whether it is locked. False: it doesn't say, and the last answer stays.
  virtual bool RetrieveDiskInfo(unsigned disk) = 0;
  virtual bool IsDiskSecurityLocked() = 0;

  // Reads the run's range. The drive's findings from the start on are replaced.
  virtual int ExecReadScan(DIS_Run& run, unsigned blocks) = 0;
  // Overwrites the bad sectors of the last scan, if the drive says that it still can't read them.
  virtual int RecovReadScanErr(DIS_Run& run) = 0;
  virtual void GetReadScanErrStatus(unsigned disk, std::vector<DIS_ExecResult>& errors) = 0;

  // The two halves of an integrity check: fill the file `path` with a gigabyte, and read it back.
  // The file is there already, and nobody makes it anew. At least 50 blocks.
  virtual int WriteFileAndCheck(DIS_Run& run, unsigned blocks, const std::string& path) = 0;
  virtual int ReadFileAndCheck(DIS_Run& run, unsigned blocks, const std::string& path) = 0;
  // Writes the changed blocks again, in place.
  virtual int RecovIntegrityCheckErr(DIS_Run& run, unsigned blocks, const std::string& path) = 0;
  virtual void GetIntegrityCheckErrStatus(unsigned disk, std::vector<DIS_ExecResult>& errors) = 0;

  // Returns when the drive has ended its test, or been told to abort it.
  virtual int ExecSelfTest(DIS_Run& run, eDIAGLOGIC_SelfTestOp kind) = 0;
  // From another thread: stops the run, and waits until the drive has aborted the test. 1, also
  // when it hadn't begun; else 2.
  virtual int ExecAbortSelfTest(DIS_Run& run) = 0;
  // Newest first. Unchanged for a drive that can't test itself.
  virtual void GetSelfTestLogData(unsigned disk, std::vector<DIS_SelfTestLog>& log) = 0;
  // Seconds. Unchanged for such a drive.
  virtual void GetSelfTestExpTime(unsigned disk, unsigned& shortTest, unsigned& extendedTest) = 0;
  // The status of the drive's last test that a run has followed to its end; 0 before.
  virtual void GetLatestExeResult(unsigned disk, uint8_t& status) = 0;

  // Drops what has been cured from the findings of read scans, or of integrity checks.
  virtual void RemoveRecoveredErr(unsigned disk, bool readScan) = 0;

  // Called on the thread of the running operation; null: nobody is told. Percent, the state of a
  // block, and the seconds that the whole is likely to take. Set before the first operation.
  virtual void SetProgressCallbackFunc(void (*progress)(uint8_t)) = 0;
  virtual void SetGUIBlockUpdateCallbackFunc(void (*block)(DIS_ExecResult)) = 0;
  virtual void SetEstimatedTimeCallBackFunc(void (*seconds)(int64_t)) = 0;
};

// 1, and a manager that belongs to the caller; else 0, and nothing is stored.
extern "C" int GetNewDIAGLOGIC(IDIS** out);
using CreateDiagnosisFunction = int (*)(IDIS**);
