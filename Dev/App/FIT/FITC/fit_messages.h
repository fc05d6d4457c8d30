// What the telemetry controller tells the telemetry feature, and what it hears of it.
//
//   {"DISK_INDEX":65535,"FEATURE_USAGE":"","FIT_CMD_TYPE":6}         what has been used?
//   {"FEATURE_USAGE":"{\"ver\":1}","RESP_TYPE":5}                    this
//
// Usage counts travel as one text, which nobody here looks into. Nothing throws: failures are
// logged. A message is used by one thread.

#pragma once

#include <cstdint>
#include <string>

#include "Dev/App/FeatCommon/json_record.h"

// A command.
class FITPresMsg {
 public:
  static constexpr char STR_FIT_CMD_TYPE[] = "FIT_CMD_TYPE";
  static constexpr char STR_FIT_DISK_INDEX[] = "DISK_INDEX";
  static constexpr char STR_FIT_FEATURE_USAGE[] = "FEATURE_USAGE";

  enum Command : uint32_t {
    kStartScheduler = 1,
    kTimeChanged = 2,
    kUpdateSmart = 3,
    kUnload = 4,
    kPrepareUninstall = 5,
    kGetUsage = 6,
    kSetUsage = 7,
    kCountBannerClick = 8,
    kUpdatePortableDrives = 9,
    kSendNow = 10,
    kPause = 11,
    kResume = 12,
    kSendDriveLog = 13,
  };
  static constexpr uint32_t kNoDrive = 0xFFFF;

  explicit FITPresMsg(uint32_t cmdType = 0) : cmdType(cmdType) {}

  // What is missing becomes 0 or empty, the drive too. False: the text is no such message; members
  // before the one that doesn't fit have changed then.
  bool Parse(const std::string& text);
  std::string ToStr() const;  // empty after a failure

  uint32_t cmdType;
  uint32_t diskIndex = kNoDrive;
  std::string featureUsage;

  static constexpr auto kKeys = JsonKeys(JsonKey{STR_FIT_CMD_TYPE, &FITPresMsg::cmdType},
                                         JsonKey{STR_FIT_FEATURE_USAGE, &FITPresMsg::featureUsage},
                                         JsonKey{STR_FIT_DISK_INDEX, &FITPresMsg::diskIndex});
};

// An answer. It tells that the command was carried out, so a failed one mostly has none.
class FITFeatMsg {
 public:
  static constexpr char STR_FIT_RESPONSE[] = "RESP_TYPE";
  static constexpr char STR_FIT_FEATURE_USAGE[] = "FEATURE_USAGE";

  enum Answer : uint32_t {
    kUsageStored = 0,
    kSchedulerStarted = 1,
    kTimeChangeHandled = 2,
    kUnloadHeard = 3,
    kUninstallPrepared = 4,
    kStoredUsage = 5,
    kSent = 6,
  };

  explicit FITFeatMsg(uint32_t respType = 0, std::string usage = "")
      : respType(respType), featureUsage(std::move(usage)) {}

  bool Parse(const std::string& text);  // as above
  std::string ToStr() const;

  uint32_t respType;
  std::string featureUsage;

  static constexpr auto kKeys = JsonKeys(JsonKey{STR_FIT_RESPONSE, &FITFeatMsg::respType},
                                         JsonKey{STR_FIT_FEATURE_USAGE, &FITFeatMsg::featureUsage});
};
