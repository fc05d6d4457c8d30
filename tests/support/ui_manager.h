// A UI manager that a test plays. In a NiceMock all operations answer false, 0 or nothing, but
// Init, which answers 1, and GetUIMListener, which gives `listener`.
#pragma once

#include <gmock/gmock.h>

#include "Dev/Pres/UIMGR/notify_uim.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

// Stands in for the product's UI manager and its listener, so that a test can run code against
// both interfaces and check which calls arrive. Each method passes its arguments to gMock, which
// compares them with the test's EXPECT_CALLs and picks the answer. Code under test that asks the
// manager for its listener gets the mock held inside the manager, so expectations for
// notifications go on `listener`. The methods share no state: a setter or a registration changes
// nothing that another method answers. Since each method overrides one of the interface, a
// signature changed there stops the build here.
class MockNotifyUIM : public INotifyUIM {
 public:
  MOCK_METHOD(void, SMARTComplete, (), (override));
  MOCK_METHOD(void, UninstallreportComplete, (), (override));
  MOCK_METHOD(bool, DownloadVardenUpdate, (const char*, const wchar_t*, bool), (override));
  MOCK_METHOD(bool, ReplaceVardenUpdate, (bool), (override));
  MOCK_METHOD(bool, ForceDeleteVardenUpdate, (), (override));
  MOCK_METHOD(void, WriteVARDENT3Data, (std::string, std::string, uint8_t), (override));
  // The default answer is a value-initialized VardenStatusInfo, so a test that cares about its
  // fields has to return one of its own.
  MOCK_METHOD(VardenStatusInfo, GetVardenStatus, (), (override));
  MOCK_METHOD(void, GetFeatureUsageComplete, (const std::string&), (override));
};

class MockUIManager : public IUIManager {
 public:
  MockUIManager() {
    // ON_CALL sets an answer without expecting a call. An EXPECT_CALL that names no action of its
    // own still answers 1.
    ON_CALL(*this, Init).WillByDefault(testing::Return(1));
    // Members are built before the constructor's body runs, so the address is valid here although
    // `listener` is declared further down. It stays valid as long as this mock lives.
    ON_CALL(*this, GetUIMListener).WillByDefault(testing::Return(&listener));
  }

  // Nice by itself, whatever wraps the manager: under a StrictMock manager, unexpected
  // notifications to the listener still pass silently.
  testing::NiceMock<MockNotifyUIM> listener;

  // Frees nothing. The mock lives until the test that made it destroys it.
  MOCK_METHOD(void, Release, (), (override));
  MOCK_METHOD(int, Init, (const char*, void (*)()), (override));
  MOCK_METHOD(INotifyUIM*, GetUIMListener, (), (override));
  MOCK_METHOD(void, SetHOSTOPS, (const ICPLManager*), (override));
  // For a `const char*` a bare literal in an expectation compares addresses. Use testing::StrEq to
  // compare the text.
  MOCK_METHOD(void, SetLanguage, (const char*), (override));
  MOCK_METHOD(void, Refresh, (), (override));
  MOCK_METHOD(void, Dispatch, (), (override));
  MOCK_METHOD(void, GetAdditionalFeatureList, (std::vector<AdditionalFeatureForOneDrive>&),
              (override));
  MOCK_METHOD(void, GetFeatureList, (FeatureMap&), (override));
  MOCK_METHOD(void, GetNotices, (std::vector<std::wstring>&), (override));
  MOCK_METHOD(std::string, GetFuncLinks, (), (override));
  MOCK_METHOD(void, GetSysCompNotices, (std::vector<SystemNoticeInfo>&), (override));
  // Does not ask the function given to RegisterPrepareExit; the two are connected only if a test
  // does so.
  MOCK_METHOD(bool, PrepareExit, (bool), (override));
  MOCK_METHOD(bool, CheckOperationInprogress, (), (override));
  MOCK_METHOD(bool, CheckPSIDRevertInprogress, (), (override));
  MOCK_METHOD(bool, AcceptPowerOff, (), (override));
  MOCK_METHOD(void, OnPowerOffAnswered, (bool), (override));
  MOCK_METHOD(void, CeaseWriting, (), (override));
  MOCK_METHOD(void, SetStageUpdateStatus, (std::string, std::string), (override));
  MOCK_METHOD(void, UpdateTalveron, (), (override));
  // By default all five arguments keep what the caller put there. To fill them, use SetArgReferee
  // with the position counted from 0, so the wide string is 2.
  MOCK_METHOD(void, GetTalveronUpdateInfo,
              (bool&, std::string&, std::wstring&, bool&, std::string&), (override));
  MOCK_METHOD(bool, IsNetworkConnectionErr, (), (override));
  MOCK_METHOD(bool, IsProxyOrOtherErr, (), (override));
  MOCK_METHOD(bool, IsCertAuthErr, (), (override));
  MOCK_METHOD(bool, IsServerCommunicationErr, (), (override));
  MOCK_METHOD(int, GetHttpStatusCode, (), (override));
  MOCK_METHOD(std::string, GetServerAddress, (), (override));
  MOCK_METHOD(unsigned, LoadFeature, (const unsigned&), (override));
  MOCK_METHOD(void, UpdateFeature, (const std::string&), (override));
  MOCK_METHOD(void, UpdateFirmware, (const std::list<unsigned>&), (override));
  MOCK_METHOD(void, UpdateRIRA, (const unsigned&), (override));
  MOCK_METHOD(void, DeleteSAreaFiles, (const std::string&), (override));
  // Overloaded, so an expectation must show which one it means, for instance with
  // testing::An<const unsigned&>() or testing::An<const std::string&>().
  MOCK_METHOD(bool, PingDevice, (const unsigned&), (override));
  MOCK_METHOD(bool, PingDevice, (const std::string&), (override));
  MOCK_METHOD(void, SetFeatureUsage, (int), (override));
  MOCK_METHOD(void, IncrementBannerClickCount, (), (override));
  MOCK_METHOD(void, UpdateRIRAAllDiskInfoFile, (), (override));
  MOCK_METHOD(void, SetSystemTimeChangedEvent, (), (override));
  MOCK_METHOD(void, SendFITDataImmediately, (), (override));
  MOCK_METHOD(void, SendDataToServer, (unsigned), (override));
  MOCK_METHOD(void, AddDeviceSeq, (const std::string&), (override));
  MOCK_METHOD(void, RemoveDeviceSeq, (const std::string&), (override));
  MOCK_METHOD(void, SetBlockingOperation, (bool), (override));
  // The mock keeps no callback and calls none. To play an event, a test saves the argument with
  // testing::SaveArg<0> and calls it itself.
  MOCK_METHOD(void, RegisterNotifyViewCallbackFunc, (NotifyViewCallback), (override));
  MOCK_METHOD(void, RegNotiBlkStartCbFunc, (BlockingOperationCallback), (override));
  MOCK_METHOD(void, RegNotiBlkCompCbFunc, (BlockingOperationCallback), (override));
  MOCK_METHOD(void, RegisterUpdateBalloonAlarm, (void (*)()), (override));
  MOCK_METHOD(void, RegisterPrepareExit, (bool (*)()), (override));
  MOCK_METHOD(void, RegisterTalveronUpdateCbFunc, (TalveronUpdateCallback), (override));
  MOCK_METHOD(void, RegisterFeatureUpdateCbFunc, (FeatureUpdateCallback), (override));
  MOCK_METHOD(void, RegisterFirmwareUpdateCbFunc, (FirmwareUpdateCallback), (override));
  MOCK_METHOD(void, RegisterNetworkStateCbFunc, (void (*)()), (override));
  // A plain function pointer: a lambda fits only if it captures nothing.
  MOCK_METHOD(void, RegisterGetFeatureUsageCbFunc, (void (*)(int)), (override));
  MOCK_METHOD(void, RegisterDisplayInitFailErrorCbFunc, (void (*)()), (override));
  MOCK_METHOD(void, RegisterLanguageUpdateCbFunc, (void (*)()), (override));
  // The callback is the second argument here, thus SaveArg<1>.
  MOCK_METHOD(void, RegisterMessageCallbackFunc, (const char*, FeatureMessageCallback), (override));
  MOCK_METHOD(int, SendP2FMessage, (const char*, const char*), (override));
  MOCK_METHOD(void, RegisterOprStageProgressCbFunc, (StageProgressCallback), (override));
  MOCK_METHOD(void, WriteUIMLOG, (int, const wchar_t*, const wchar_t*, int, const wchar_t*),
              (override));
  MOCK_METHOD(void, SetAppCrashMessage, (const wchar_t*), (override));
  MOCK_METHOD(void, OnPerfMonStopped, (), (override));
  MOCK_METHOD(void, OnPerfMonStarted, (), (override));
  MOCK_METHOD(void, OnUILeft, (), (override));
  MOCK_METHOD(void, OnShutdown, (), (override));
  MOCK_METHOD(void, OnRequest_SAreaDownload,
              (unsigned char, const std::string&, bool, bool, const std::string&,
               const std::string&, const std::string&, const std::string&),
              (override));
  // Still false after SetUIBlockingOperation, unless the test changes the answer.
  MOCK_METHOD(bool, GetUIBlockingOperation, (), (override));
  MOCK_METHOD(void, SetUIBlockingOperation, (), (override));
  MOCK_METHOD(void, ClearUIBlockingOperation, (), (override));
  MOCK_METHOD(void, StopFilefetcherIfRunning, (), (override));
  MOCK_METHOD(void, SetStateChangeListener, (IStateChange*), (override));
  MOCK_METHOD(bool, RemovePerfHistory, (), (override));
  MOCK_METHOD(bool, CheckRIRAUpdatable_FW, (const AdditionalFeatureForOneDrive&), (override));
  // To answer true and fill the string, combine both with DoAll(SetArgReferee<1>(...),
  // Return(true)); the last action gives the result.
  MOCK_METHOD(bool, CheckRIRAUpdatable_BB, (const AdditionalFeatureForOneDrive&, std::string&),
              (override));
  MOCK_METHOD(bool, CheckRIRAUpdatable_SArea, (const AdditionalFeatureForOneDrive&, std::string&),
              (override));
  MOCK_METHOD(bool, CheckRIRAUpdatable_SArea_PSID,
              (const AdditionalFeatureForOneDrive&, std::string&), (override));
};
