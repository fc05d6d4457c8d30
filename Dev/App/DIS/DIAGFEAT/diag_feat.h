// The diagnostic scan: a user starts full scans, short scans and self-tests of his drives, and has
// repaired what they found.
//
// Commands only start, end and ask, so that each is answered at once, however slow a drive is. What
// takes time is an operation (operations.h), and works with the diagnosis manager.

#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Dev/App/DIS/DIAGFEAT/operations.h"
#include "Dev/App/DIS/DIAGFEAT/test_file.h"
#include "Dev/App/DIS/DISC/dis_feat_msg.h"
#include "Dev/App/DIS/DISC/dis_pres_msg.h"
#include "Dev/App/FeatCommon/feature.h"
#include "Dev/BL/DRIVEINFO/records.h"
#include "Dev/Foun/loaded_library.h"

class DIAGFEAT : public Feature<DIAGFEAT, DISPresMsg> {
 public:
  DIAGFEAT();
  ~DIAGFEAT() override;

  const char* GetRespGUID() override { return product::FeatureId("DIS"); }
  void InjectHOSTOPSObjToBL() override;
  int RequestToCompleteJobToFEATPOLICY() override {  // 2 also during an operation
    return operations_.IsAtRest() ? Feature::RequestToCompleteJobToFEATPOLICY() : 2;
  }

 private:
  // Whether a drive's last scan of a kind came to an end, or to a pause.
  struct Executed {
    bool readScan = false, integrityCheck = false;
  };
  // What a drive says of itself. It isn't asked while an operation works with it.
  struct Answers {
    bool isLocked = false;
    unsigned shortTestTime = 0, extendedTestTime = 0;
    std::vector<DISFeatMsg::DIS_SELF_TEST_LOG> selfTestLog;
  };

  int Process(DISPresMsg& command) override;
  FeatureAnswer Refusal(const DISPresMsg*) override;

  // Null, and logged, while another operation works that nobody has ended.
  std::shared_ptr<Operation> NewOperation(const DISPresMsg& command, DISFeatMsg::eResponse response,
                                          DISFeatMsg::eScan scan) const;
  using Work = void (DIAGFEAT::*)(Operation&);
  FeatureAnswer Start(std::shared_ptr<Operation> operation, Work work);
  // For commands that write: whether they name a drive that is there.
  bool NamesDrive(const DISPresMsg& command) const;

  FeatureAnswer DiskInfo(const DISPresMsg& command);
  void TellFindings(unsigned disk, DISFeatMsg::DIS_DISK_INFO& info);
  void Ask(unsigned disk);  // asks the drive for its `Answers`

  FeatureAnswer StartFullScan(const DISPresMsg& command);
  FeatureAnswer StartShortScan(const DISPresMsg& command);
  FeatureAnswer StartSelfTest(const DISPresMsg& command);
  FeatureAnswer StartRecovery(const DISPresMsg& command);
  FeatureAnswer Pause(const DISPresMsg&);
  FeatureAnswer Stop(const DISPresMsg&);
  std::string Ending(bool isDone) const;

  // On the worker's thread. They complete the operation's last message.
  void _ReadScanThread(Operation& operation);
  void _RecoverReadScanErr(Operation& operation);
  void _IntegrityCheckThread(Operation& operation);
  void _RecoverIntegrityCheckErr(Operation& operation);
  void _SelfTestThread(Operation& operation);
  std::unique_ptr<TestFile> MakeTestFile(const Operation& operation) const;
  // Writes into the last message, the history and the log what became of a scan.
  void Conclude(Operation& scan, int result, bool hasFoundErrors);
  void NoteInHistory(unsigned disk) const;
  void SetExecuted(unsigned disk, bool Executed::*scan, int result);

  void TellProgress(uint8_t percent);
  void TellBlock(const DIS_ExecResult& block);

  Owned<IDIComm> Record(unsigned disk) const;

  Loaded<IDIS> manager_;
  std::atomic<int64_t> estimatedTime_ = 0;  // seconds

  std::map<unsigned, Answers> answers_;  // the command thread's own

  // The worker's own: where a drive's full scan was paused, and the file in which its short scan
  // has found changes.
  std::map<unsigned, uint64_t> resumeLbas_;
  std::map<unsigned, std::unique_ptr<TestFile>> testFiles_;

  std::mutex mutex_;  // guards what follows
  std::map<unsigned, Executed> executed_;

  Operations operations_;
};
