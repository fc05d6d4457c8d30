#include "Dev/App/DD/DRIVEFEAT/dd_feat_msg.h"

std::string DDFeatMsg::ToStr() const {
  return MessageText(L"DDC", [this](Json::Value& json) {
    json["RESP_TYPE"] = respType;
    json["IS_NEED_UPDATE"] = needUpdate;
    if (!volume.empty()) json["DD_DRIVE_LETTER"] = volume;
    switch (respType) {
      case kDetails:
        json["BASIC_DISKINFO"] = ToJson(drive);
        return;
      case kCleanUpList:
        json["CLEAN_HANDLE_INFO_LIST"] = ToJson(cleanHandlers);
        break;
      case kCleanedUp:
        json["TOTAL_GAINED_FREE_SPACE"] = ToJson(gainedSpace);
        break;
      case kClassified:
        json["CLASSIFY_RESULT"] = ToJson(classification);
        break;
      case kCleanUpSettings:
      case kRenamed:
        break;
      default:
        return;
    }
    json["ERR_TYPE"] = errType;
  });
}
