// The feature for the maker's portable drives: password and lock, fingerprints, name, and what is
// to happen when a drive comes. Memory cards and flash drives are only announced.
//
// Commands run one after another on the feature module manager's thread. Each leaves an answer, but
// for those that tell of devices: their news come from the threads that scan, one for each family
// of devices, of which one works at a time.

#pragma once

#include <array>
#include <atomic>
#include <string>
#include <thread>

#include "Dev/App/FeatCommon/feat_common.h"
#include "Dev/App/RIRA/PORTFEAT/known_drives.h"
#include "Dev/App/RIRA/PORTFEAT/locked_drive.h"
#include "Dev/App/RIRA/PORTFEAT/scan_list.h"
#include "Dev/App/RIRA/PSSDC/rira_feat_msg.h"
#include "Dev/App/RIRA/PSSDC/rira_pres_msg.h"
#include "Dev/BL/PORTLOGIC/manager.h"

inline constexpr wchar_t kModule[] = L"PORTFEAT";  // in log records

class PORTFEAT : public FeatCommonBaseObj {
 public:
  PORTFEAT();
  ~PORTFEAT() override;

  const char* GetRespGUID() override { return product::FeatureId("RIRA"); }
  void InjectHOSTOPSObjToBL() override;
  int ProcessCmd(const char* json) override;  // always 1

 private:
  // What a command has come to.
  enum Outcome : int {
    kUnexpected = 0,
    kAnswered = 1,
    kRefused = 2,
    kInvalid = 3,
    kOwnMessages = 12,  // nothing to answer
  };
  struct Handler;
  static const Handler kHandlers[];

  int ProcessCmdImp(const char* json);
  int ProcessCmdImp_Release(RIRAPresMsg&) { return kAnswered; }  // with the last answer again
  int ProcessCmdImp_Update(RIRAPresMsg&) { return kRefused; }    // not done here

  // drive_commands.cpp
  int ProcessCmdImp_GetState(RIRAPresMsg& request);
  int ProcessCmdImp_SetPassword(RIRAPresMsg& request);
  int ProcessCmdImp_Unlock(RIRAPresMsg& request);
  int ProcessCmdImp_RemovePassword(RIRAPresMsg& request);
  int ProcessCmdImp_ChangePassword(RIRAPresMsg& request);
  int ProcessCmdImp_ValidatePwd(RIRAPresMsg& request);
  int ProcessCmdImp_Lock(RIRAPresMsg& request);
  int ProcessCmdImp_FP_Enroll_Start(RIRAPresMsg& request);
  int ProcessCmdImp_FP_Enroll_State(RIRAPresMsg& request);
  int ProcessCmdImp_FP_Enroll_Cancel(RIRAPresMsg& request);
  int ProcessCmdImp_FP_Remove(RIRAPresMsg& request);
  int ProcessCmdImp_FP_SetName(RIRAPresMsg& request);
  int ProcessCmdImp_SetNameNoPwd(RIRAPresMsg& request);
  int ProcessCmdImp_SetNameWithPwd(RIRAPresMsg& request);
  int ProcessCmdImp_TCG_Revert(RIRAPresMsg& request);

  struct Words;
  template <class Parameters, class Call>
  int Answer(RIRAPresMsg& request, const Words& words, const Call& call);
  template <class Parameters, class Call>
  void CarryOut(RIRAPresMsg& request, const Words& words, const Call& call, RIRAFeatMsg& answer);
  template <class Call>
  int AtDrive(const RIRAPresMsg::OfDrive& drive, const Call& call);
  const ISILDevIndex* GetDevIndex(const std::string& path);
  std::string SerialNumberOf(const RIRAPresMsg::OfDrive& drive);

  // device_commands.cpp
  int ProcessCmdImp_DeviceArrived(RIRAPresMsg& request);
  int ProcessCmdImp_DeviceLeft(RIRAPresMsg& request);
  IPSSD::eRelinkEvent RelinkEvent(DeviceFamily family) const;
  void StartScan(DeviceFamily family);

  // scans.cpp
  struct Found;
  void ScanThreadFn(DeviceFamily family);
  void ScanAll(DeviceFamily family);
  void ScanPortable(ISILManager& manager, const std::string& path);
  void _ScanAndNotify(ISILManager& manager, const std::string& path);
  bool Announce(Found found);

  // For the user interfaces; for the service.
  template <class Notice>
  void Notify(const Notice& notice) {
    Push(GetRespGUID(), notice);
  }
  template <class Order>
  void TellService(const Order& order) {
    Push(RIRAFeatMsg::SVC_GUID, order);
  }
  template <class Record>
  void Push(const char* featureId, const Record& record) {
    RIRAFeatMsg message;
    message.SetParam(record);
    PushMessageToFEATMODULES(featureId, message.ToStr().c_str(), false);
  }

  Loaded<IPSSD> manager_;  // empty when it could not be loaded
  ScanList list_;
  KnownDrives known_;
  LockedDrives locked_;
  std::atomic<bool> ending_ = false;
  std::array<std::thread, kDeviceFamilies> scans_;  // touched by commands alone
};
