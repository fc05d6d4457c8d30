#include "Dev/App/DIS/DISC/dis_pres_msg.h"

#include "Dev/App/FeatCommon/disk_index.h"
#include "Dev/App/FeatCommon/json_record.h"

bool DISPresMsg::Parse(const std::string& text) {
  return ParseMessage(L"DISC", text, [this](const Json::Value& json) {
    ReadJson(json["CMD_TYPE"], cmdType);
    ReadJson(json["DISK_INDEX"], diskIndex);
    hasDiskIndex = DiskIndexIn(json, "DISK_INDEX").has_value();
  });
}
