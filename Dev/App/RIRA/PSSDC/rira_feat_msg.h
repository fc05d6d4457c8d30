// What the portable-drive feature says: {"DETAIL":255,"ERROR":1,"RESP_TYPE":5} answers command 5.
//
//   RIRAFeatMsg answer(request.cmdType);
//   answer.error = RIRAFeatMsg::kDone;
//   answer.SetParam(state);
//   Push(answer.ToStr());
//
// Notices of drives that come and go have the same form, with RESP_TYPE numbers of their own; those
// for the service have 0. Nothing throws: failures are logged. A message is used by one thread.

#pragma once

#include <json/json.h>

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/App/RIRA/PSSDC/rira_common.h"
#include "Dev/Foun/ProductData/features.h"

class RIRAFeatMsg : public RIRACommon {
 public:
  static constexpr const char* SVC_GUID = product::kServiceFeature;

  enum Error : int32_t {
    kNoAnswer = 0,  // a notice
    kDone = 1,
    kInvalidParameter = 3,
    kFailed = 4,  // `detail` says why
  };
  static constexpr uint8_t kNoDetail = 255;

  struct FPStatus {
    bool enabled = false;
    std::string name;
  };
  struct GetState_Resp {
    int32_t mode = 0;  // ISIL_PortableSSD::eMode
    bool isImageValid = false;
    uint32_t imageVersion = 0;  // of the secure area; 0: none
    std::string masterUserName;
    std::vector<FPStatus> fingerprints;  // by slot; empty: the drive has no reader
  };
  struct GetFpState_Resp {
    uint8_t fpState = 0;  // IPSSD::eFpState
    static constexpr int32_t kRespType = 8;
  };

  // For the user interface: what it is to do about a drive that came, and that one has gone.
  // Each has a RESP_TYPE of its own.
  template <int32_t type>
  struct DeviceNotice {
    DevInfo dev;
  };
  using DeviceLeft = DeviceNotice<12>;
  using DoInitSeq = DeviceNotice<13>;
  using DoUnlockSeq = DeviceNotice<14>;
  using DoSecDisabledSeq = DeviceNotice<25>;

  // For the service, which keeps the order in which drives came. By their serial number.
  struct DeviceArrivalSeq {
    std::string sn;
    static constexpr const char* kCommand = "AddDeviceSeq";
  };
  struct DeviceLeftSeq {
    std::string sn;
    static constexpr const char* kCommand = "RemoveDeviceSeq";
  };

  explicit RIRAFeatMsg(int32_t respType = 0) : respType(respType) {}
  virtual ~RIRAFeatMsg() = default;

  void SetParam(const GetState_Resp& state);
  void SetParam(const GetFpState_Resp& state);
  template <int32_t type>
  void SetParam(const DeviceNotice<type>& notice) {
    Attempt(__func__, [&] {
      respType = type;
      root_["dev"] = ToJson(notice.dev);
    });
  }
  void SetParam(const DeviceArrivalSeq& notice) { SetOrder(notice.kCommand, notice.sn); }
  void SetParam(const DeviceLeftSeq& notice) { SetOrder(notice.kCommand, notice.sn); }

  // Reads back what SetParam has stored. Of a state there is nothing to read: false.
  template <class Notice>
  bool GetParam(Notice& notice) const {
    return Attempt(__func__, [&] { ReadJson(root_["dev"], notice.dev); });
  }
  bool GetParam(GetState_Resp&) const { return false; }

  // UTF-8, on one line that ends with a line feed. Empty after a failure.
  std::string ToStr();

  int32_t respType;  // the command that is answered
  int32_t error = kNoAnswer;
  uint8_t detail = kNoDetail;  // of a failure: what the portable-drive manager answered

 private:
  void SetOrder(const char* command, const std::string& serialNumber);

  Json::Value root_;
};
