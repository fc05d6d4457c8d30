// What user interfaces ask of drive details.
//
//   {"DD_CMD_TYPE":1,"DD_DISK_INDEX":0,"DD_NEED_UPDATE":true}    everything about this drive

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/App/FeatCommon/json_record.h"

class DDPresMsg {
 public:
  enum Command : uint32_t {
    kDetails = 1,
    kListCleanUp = 2,
    kCleanUp = 3,
    kCleanUpSettings = 4,
    kClassify = 5,
    kForgetClassification = 6,
    kRelease = 7,
    kRename = 8,
  };

  struct CLEAN_SEL_INFO {
    std::string defaultName;  // of a handler
    bool isSelected = false;
    static constexpr auto kKeys = JsonKeys(JsonKey{"DEF_NAME", &CLEAN_SEL_INFO::defaultName},
                                           JsonKey{"IS_STATE_FLAG", &CLEAN_SEL_INFO::isSelected});
  };
  struct CLEAN_SEL_INFO_LIST : std::vector<CLEAN_SEL_INFO> {
    // Entries without a name are left out.
    void ParseJson(const Json::Value& list);
  };

  // Reads what the command needs; all else stays. False: the text is no such message, or has no
  // drive although the command changes one.
  bool Parse(const std::string& text);

  uint32_t cmdType = 0;
  uint8_t diskIndex = 0;
  bool needUpdate = false;
  std::string volume;                      // a device name, or the folder that is to be classified
  uint64_t usedSpace = 0, totalSpace = 0;  // bytes
  CLEAN_SEL_INFO_LIST selection;
  std::string cleanerName;
  std::string name;
  bool usePassword = false;
  std::string encodedPwd;
};
