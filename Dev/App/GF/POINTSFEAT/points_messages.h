// What user interfaces ask of the activity points, and what they hear.
//
//   {"CMD_TYPE":1,"TARGET_ACTIVITY":3}
//   {"ACTIVITY_POINT":{"TRY_UPDATE":5,...},"ERR_TYPE":0,"RESP_TYPE":1}

#pragma once

#include <cstdint>
#include <string>

#include "Dev/App/FeatCommon/json_record.h"

// How often a user has done what counts.
struct ActivityPointInfo {
  uint32_t lastUpdated = 0;  // day of the last launch: 20261231; 0: there was none
  uint32_t launches = 0, benchmarks = 0, updates = 0, bannerClicks = 0;
  static constexpr auto kKeys =
      JsonKeys(JsonKey{"LAST_UPDATED", &ActivityPointInfo::lastUpdated},
               JsonKey{"LAUNCH_TALVERON", &ActivityPointInfo::launches},
               JsonKey{"START_PERFORMANCE_BENCHMARK", &ActivityPointInfo::benchmarks},
               JsonKey{"TRY_UPDATE", &ActivityPointInfo::updates},
               JsonKey{"CLICK_BANNER", &ActivityPointInfo::bannerClicks});
};

enum eActivity : uint32_t { kLaunch = 1, kBenchmark = 2, kUpdate = 3, kBannerClick = 4 };

struct GFPresMsg {
  enum Command : uint32_t { kReport = 0, kCount = 1 };

  bool Parse(const std::string& text) {
    return ParseMessage(L"GFC", text, [this](const Json::Value& json) {
      ReadJson(json["CMD_TYPE"], cmdType);
      if (cmdType == kCount) ReadJson(json["TARGET_ACTIVITY"], target);
    });
  }

  uint32_t cmdType = 2;
  uint32_t target = 0;  // eActivity
};

struct GFFeatMsg {
  enum Type : uint32_t { kRefused = 2 };  // else the command that is answered
  enum Error : uint32_t { kDone = 0, kFailed = 1, kNotDone = 2 };

  std::string ToStr() const {
    return MessageText(L"GFC", [this](Json::Value& json) { AddMembers(json, *this); });
  }

  uint32_t respType, errType;
  ActivityPointInfo points{};  // all 0 after a failure
  static constexpr auto kKeys =
      JsonKeys(JsonKey{"RESP_TYPE", &GFFeatMsg::respType}, JsonKey{"ERR_TYPE", &GFFeatMsg::errType},
               JsonKey{"ACTIVITY_POINT", &GFFeatMsg::points});
};
