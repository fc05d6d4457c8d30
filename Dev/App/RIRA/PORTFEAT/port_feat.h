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

#include "Dev/App/FeatCommon/feature.h"
#include "Dev/App/RIRA/PORTFEAT/known_drives.h"
#include "Dev/App/RIRA/PORTFEAT/scan_list.h"
#include "Dev/App/RIRA/PSSDC/rira_feat_msg.h"
#include "Dev/App/RIRA/PSSDC/rira_pres_msg.h"
#include "Dev/BL/PORTLOGIC/manager.h"

inline constexpr wchar_t kModule[] = L"PORTFEAT";  // in log records

class PORTFEAT : public Feature<PORTFEAT, RIRAPresMsg> {
 public:
  PORTFEAT();
  ~PORTFEAT() override;

  const char* GetRespGUID() override { return product::FeatureId("RIRA"); }
  void InjectHOSTOPSObjToBL() override;
  int ProcessCmd(const char* json) override;  // always 1

 private:
  FeatureAnswer Refusal(const RIRAPresMsg*) override { return FeatureAnswer::kNoneNow; }
  FeatureAnswer Unknown(const RIRAPresMsg& request) override;

  // Nothing is left to do. All user interfaces hear the answer, so it is this command's own.
  FeatureAnswer ProcessCmdImp_Release(RIRAPresMsg& request) {
    RIRAFeatMsg answer(request.cmdType);
    answer.error = RIRAFeatMsg::kDone;
    return answer.ToStr();
  }
  // Not done here.
  FeatureAnswer ProcessCmdImp_Update(RIRAPresMsg&) { return FeatureAnswer::kRefused; }

  // drive_commands.cpp
  FeatureAnswer ProcessCmdImp_GetState(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_SetPassword(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_Unlock(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_RemovePassword(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_ChangePassword(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_ValidatePwd(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_Lock(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_FP_Enroll_Start(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_FP_Enroll_State(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_FP_Enroll_Cancel(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_FP_Remove(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_FP_SetName(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_SetNameNoPwd(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_SetNameWithPwd(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_TCG_Revert(RIRAPresMsg& request);

  struct Words;
  template <class Parameters, class Call>
  std::string Answer(RIRAPresMsg& request, const Words& words, const Call& call);
  template <class Parameters, class Call>
  void CarryOut(RIRAPresMsg& request, const Words& words, const Call& call, RIRAFeatMsg& answer);
  template <class Call>
  int AtDrive(const RIRAPresMsg::OfDrive& drive, const Call& call);
  const ISILDevIndex* GetDevIndex(const std::string& path);

  // device_commands.cpp
  FeatureAnswer ProcessCmdImp_DeviceArrived(RIRAPresMsg& request);
  FeatureAnswer ProcessCmdImp_DeviceLeft(RIRAPresMsg& request);
  bool IsNews(DeviceFamily family, IPSSD::eDeviceEvent event, const std::string& path) const;
  Owned<IDIComm> RecordOf(DeviceFamily family, const std::string& path);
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
    Feature::Notify(TextOf(notice));
  }
  template <class Order>
  void TellService(const Order& order) {
    Feature::TellService(TextOf(order));
  }
  template <class Record>
  static std::string TextOf(const Record& record) {
    RIRAFeatMsg message;
    message.SetParam(record);
    return message.ToStr();
  }

  Loaded<IPSSD> manager_;  // empty when it could not be loaded
  ScanList list_;
  KnownDrives known_;
  std::atomic<bool> ending_ = false;
  std::array<std::thread, kDeviceFamilies> scans_;  // touched by commands alone
};
