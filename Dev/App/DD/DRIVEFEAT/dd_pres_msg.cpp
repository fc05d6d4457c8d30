#include "Dev/App/DD/DRIVEFEAT/dd_pres_msg.h"

#include "Dev/App/FeatCommon/disk_index.h"

bool DDPresMsg::Parse(const std::string& text) {
  constexpr char kDiskIndex[] = "DD_DISK_INDEX";
  return ParseMessage(L"DDC", text, [&](const Json::Value& json) {
    const auto read = [&](const char* key, auto& value) { ReadJson(json[key], value); };
    read("DD_CMD_TYPE", cmdType);
    read(kDiskIndex, diskIndex);
    switch (cmdType) {
      case kDetails:
        return read("DD_NEED_UPDATE", needUpdate);
      case kListCleanUp:
        return read("DD_DRIVE_LETTER", volume);
      case kCleanUp:
        selection.ParseJson(json["CLEAN_SEL_INFO_LIST"]);
        break;
      case kCleanUpSettings:
        return read("DD_DISK_CLEAN_NAME", cleanerName);
      case kClassify:
        read("DD_DRIVE_LETTER", volume);
        read("DD_DRIVE_USED_SPACE", usedSpace);
        return read("DD_DRIVE_TOTAL_SPACE", totalSpace);
      case kRename:
        read("usePassword", usePassword);
        if (usePassword) read("d", encodedPwd);
        read("name", name);
        break;
      default:
        return;
    }
    RequireDiskIndex(json, kDiskIndex);
  });
}

void DDPresMsg::CLEAN_SEL_INFO_LIST::ParseJson(const Json::Value& list) {
  clear();
  for (const Json::Value& entry : list) {
    if (entry.isMember("DEF_NAME")) ReadJson(entry, emplace_back());
  }
}
