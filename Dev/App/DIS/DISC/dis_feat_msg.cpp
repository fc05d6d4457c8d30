#include "Dev/App/DIS/DISC/dis_feat_msg.h"

std::string DISFeatMsg::ToStr() const {
  return MessageText(L"DISC", [this](Json::Value& json) {
    json["RESP_TYPE"] = ToJson(respType);
    json["ERR_TYPE"] = ToJson(errType);
    json["SCAN_TYPE"] = ToJson(scanType);
    json["DISK_INDEX"] = diskIndex;
    switch (respType) {
      case kDiskInfo:
        json["DISK_INFO"] = ToJson(diskInfo);
        break;
      case kFullScanRecovered:
      case kShortScanRecovered:
        json["ERR_LIST"] = ToJson(errors);
        break;
      case kSelfTestEnded:
        json["SELF_TEST_LOG_LIST"] = ToJson(selfTestLog);
        break;
      case kProgress:
        json["PROGRESS"] = progress;
        if (scanType <= kShortScan) json["ESTIMATED_TIME"] = ToJson(estimatedTime);
        break;
      case kBlock:
        json["RESULT"] = ToJson(result);
        break;
      default:
        break;
    }
  });
}
