// The object behind `IDIS`. Each of its operations stands in the file of its kind: read_scan.cpp,
// read_scan_recovery.cpp, integrity_check.cpp, self_test.cpp, lock_state.cpp.

#pragma once

#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>

#include "Dev/BL/DIAGLOGIC/diagnosis.h"
#include "Dev/Foun/digest.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "Dev/ZOR/ZORCommon/scan_objects.h"

inline constexpr wchar_t kModule[] = L"DIAGLOGIC";

// Who hears how an operation goes on.
struct Reports {
  void (*progress)(uint8_t percent) = nullptr;
  void (*block)(DIS_ExecResult) = nullptr;
  void (*estimatedTime)(int64_t seconds) = nullptr;

  void Progress(unsigned percent) const {
    if (progress != nullptr) progress(static_cast<uint8_t>(percent));
  }
  void Block(unsigned number, DIS_ExecResult::eState state) const {
    if (block != nullptr) block({0, number, state});
  }
  void EstimatedTime(uint64_t seconds) const {
    if (estimatedTime != nullptr) estimatedTime(static_cast<int64_t>(seconds));
  }
};

// A drive as it was when an operation began.
class ListedDrive {
 public:
  ListedDrive(const ISILDevIndexList& list, const ISILDevIndex& index, unsigned disk)
      : list_(&list), index_(&index), disk_(disk) {}

  const ISILDevIndex& Index() const { return *index_; }

  // Ask before each write: false when it has left, also if it has come back since.
  bool IsStillThere() const;

 private:
  const ISILDevIndexList* list_;
  const ISILDevIndex* index_;
  unsigned disk_;
};

class DiagnosisManager : public IDIS {
 public:
  void Release() override { delete this; }

  void SetZOR(const ISILDevIndexList* drives, const ISILManager* storage) override {
    list_ = drives, storage_ = storage;
  }

  bool RetrieveDiskInfo(unsigned disk) override;
  bool IsDiskSecurityLocked() override { return isLocked_; }

  int ExecReadScan(DIS_Run& run, unsigned blocks) override;
  int RecovReadScanErr(DIS_Run& run) override;
  void GetReadScanErrStatus(unsigned disk, std::vector<DIS_ExecResult>& errors) override;

  int WriteFileAndCheck(DIS_Run& run, unsigned blocks, const std::string& path) override;
  int ReadFileAndCheck(DIS_Run& run, unsigned blocks, const std::string& path) override;
  int RecovIntegrityCheckErr(DIS_Run& run, unsigned blocks, const std::string& path) override;
  void GetIntegrityCheckErrStatus(unsigned disk, std::vector<DIS_ExecResult>& errors) override;

  int ExecSelfTest(DIS_Run& run, eDIAGLOGIC_SelfTestOp kind) override;
  int ExecAbortSelfTest(DIS_Run& run) override;
  void GetSelfTestLogData(unsigned disk, std::vector<DIS_SelfTestLog>& log) override;
  void GetSelfTestExpTime(unsigned disk, unsigned& shortTest, unsigned& extendedTest) override;
  void GetLatestExeResult(unsigned disk, uint8_t& status) override;

  void RemoveRecoveredErr(unsigned disk, bool readScan) override;

  void SetProgressCallbackFunc(void (*progress)(uint8_t)) override { reports_.progress = progress; }
  void SetGUIBlockUpdateCallbackFunc(void (*block)(DIS_ExecResult)) override {
    reports_.block = block;
  }
  void SetEstimatedTimeCallBackFunc(void (*seconds)(int64_t)) override {
    reports_.estimatedTime = seconds;
  }

 private:
  // An integrity check: what its first half hands to the second, and what came of it.
  struct Check {
    std::vector<Digest> written;  // by block
    uint64_t time = 0;            // so far, in milliseconds
    std::vector<DIS_ExecResult> errors;
  };
  // What is known of a drive from the operations before.
  struct Findings {
    std::vector<DIS_ExecResult> readErrors;
    uint64_t sectorSize = 0;  // in which they are counted
    uint64_t scanTime = 0;    // of a read scan before its pause, in milliseconds
    Check check;
    uint8_t testStatus = 0;
  };

  // None, and logged, when there is no such drive.
  std::optional<ListedDrive> Find(unsigned disk, const char* operation) const;
  // Null when the drive has no such object.
  template <class Interface>
  Owned<Interface> Make(const ListedDrive& drive) const {
    return ::Make<Interface>(*storage_, drive.Index());
  }
  // Knows the drive's sizes. Null, and logged, when it can't read the drive.
  Owned<ISILDevDMARead> MakeReader(const ListedDrive& drive) const;

  // The drive's findings, for the time of the call.
  template <class Use>
  auto With(unsigned disk, Use use) {
    const std::lock_guard lock(mutex_);
    return use(findings_[disk]);
  }

  const ISILDevIndexList* list_ = nullptr;
  const ISILManager* storage_ = nullptr;
  Reports reports_;
  bool isLocked_ = false;

  std::condition_variable testEnded_;  // tells of `DIS_Run::test`
  std::mutex mutex_;                   // guards what follows
  std::map<unsigned, Findings> findings_;
};

// On a clock that never goes back.
uint64_t GetTimeNowInMilliSeconds();
// Rounded up.
constexpr uint64_t ConvertToSeconds(uint64_t milliseconds) { return (milliseconds + 999) / 1000; }
