// Self-tests, which the drive runs by itself.

#include "Dev/App/DIS/DIAGFEAT/diag_feat.h"
#include "Dev/App/DIS/DIAGFEAT/findings.h"
#include "Dev/App/DIS/DIAGFEAT/log.h"

FeatureAnswer DIAGFEAT::StartSelfTest(const DISPresMsg& command) {
  const bool isShort = command.cmdType == DISPresMsg::kShortSelfTest;
  TP_LOG(kModule, Info,
         (isShort ? L"Short" : L"Extended")
             << L" Selftest scan start requested [DISK " << command.diskIndex << L"]");
  const auto test =
      NewOperation(command, DISFeatMsg::kSelfTestEnded,
                   isShort ? DISFeatMsg::kShortSelfTest : DISFeatMsg::kExtendedSelfTest);
  if (!test) return FeatureAnswer::kRefused;
  return Start(test, &DIAGFEAT::_SelfTestThread);
}

void DIAGFEAT::_SelfTestThread(Operation& test) {
  const int result = manager_->ExecSelfTest(
      test, test.scan == DISFeatMsg::kShortSelfTest ? SELF_TEST_SHORT : SELF_TEST_EXTENDED);
  if (result == DIS_COMPLETED) {
    NoteInHistory(test.disk);
    uint8_t status = 0;
    manager_->GetLatestExeResult(test.disk, status);
    test.last.errType = status == 0 ? DISFeatMsg::kDone : DISFeatMsg::kFoundErrors;
    if (status == 0) {
      TP_LOG(kModule, Info, L"SelfTest completed successfully");
    } else {
      TP_LOG(kModule, Info,
             L"SelfTest completed but found some error (" << +status << L"), error code:"
                                                          << GetTalErrorCode(121));
    }
  } else if (result == DIS_STOPPED) {
    test.last.errType = DISFeatMsg::kStopped;
    TP_LOG(kModule, Info, L"SelfTest stopped.");
  } else {
    test.last.errType = DISFeatMsg::kFailed;
    TP_LOG(kModule, Failure, L"SelfTest failed, error code:" << GetTalErrorCode(122));
  }
  std::vector<DIS_SelfTestLog> log;
  manager_->GetSelfTestLogData(test.disk, log);
  test.last.selfTestLog = ToMessage(log);
}
