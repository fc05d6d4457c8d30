// What user interfaces and the over-provisioning feature say to each other. Both messages carry
// their parameters as a JSON text in a text member.

#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "Dev/App/FeatCommon/json_record.h"

// A command.
struct OVGPresMsg {
  enum Command : uint32_t { kAnalyze = 1, kSet = 2, kClear = 3, kRelease = 4, kAnalyzePlain = 5 };

  Command msgId{};
  std::string body;

  static constexpr auto kKeys =
      JsonKeys(JsonKey{"OVGP_MSG_ID", &OVGPresMsg::msgId}, JsonKey{"OVGP_BODY", &OVGPresMsg::body});

  bool Parse(const std::string& text);
};

// The body of every command but `kRelease`.
struct OVGPresMsgRequest {
  uint8_t diskIndex = 255;
  uint64_t size = 0;  // bytes, for `kSet`

  static constexpr auto kKeys = JsonKeys(JsonKey{"DISKINDEX", &OVGPresMsgRequest::diskIndex},
                                         JsonKey{"OVG_SIZE", &OVGPresMsgRequest::size});

  // False also when the command changes a drive, and names none.
  bool Parse(const OVGPresMsg& command);
};

// An answer.
struct OVGFeatMsg {
  uint32_t msgId = 0;
  std::string body;
  uint8_t deviceIndex = 255;
  int32_t physicalNumber = -1;
  bool isDriveLocked = false;
  bool isAnyOneVolumeLocked = false;

  static constexpr auto kKeys =
      JsonKeys(JsonKey{"OVGF_MSG_ID", &OVGFeatMsg::msgId}, JsonKey{"OVGF_BODY", &OVGFeatMsg::body},
               JsonKey{"OVGF_DEVICE_INDEX", &OVGFeatMsg::deviceIndex},
               JsonKey{"OVGF_PHYSICAL_NUMBER", &OVGFeatMsg::physicalNumber},
               JsonKey{"OVGF_IS_DRIVE_LOCKED", &OVGFeatMsg::isDriveLocked},
               JsonKey{"OVGF_IS_ANY_ONE_VOLUME_LOCKED", &OVGFeatMsg::isAnyOneVolumeLocked});

  std::string ToString() const;
};

// A partition or a space without one. Texts travel as the numbers of their UTF-8 bytes.
struct OPPartInfo {
  uint32_t index = 0;  // its place, from 0
  uint64_t startOffset = 0, length = 0;
  std::vector<uint8_t> type, drivePath, driveLabel;
  uint8_t isExtended = 0, isTarget = 0;

  static constexpr auto kKeys = JsonKeys(
      JsonKey{"PART_INDEX", &OPPartInfo::index}, JsonKey{"START_OFFSET", &OPPartInfo::startOffset},
      JsonKey{"PART_LENGTH", &OPPartInfo::length}, JsonKey{"PART_TYPE", &OPPartInfo::type},
      JsonKey{"DRIVE_PATH", &OPPartInfo::drivePath},
      JsonKey{"DRIVE_LABEL", &OPPartInfo::driveLabel},
      JsonKey{"IS_EXTENDED", &OPPartInfo::isExtended}, JsonKey{"IS_TARGET", &OPPartInfo::isTarget});
};

// The body of an answer. Sizes are bytes.
struct OVGFeatMsgResult {
  std::vector<OPPartInfo> partitions;
  int64_t diskSize = 0;
  uint64_t currentSize = 0;       // the space without partitions
  uint64_t sizeExceptTarget = 0;  // of it, what the operation leaves alone
  uint32_t currentPercentage = 0, minimumPercentage = 0, maximumPercentage = 0;
  int32_t result = 0;  // ePROVLOGIC_Err
  int32_t mode = 0;    // which command it answers

  static constexpr auto kKeys = JsonKeys(
      JsonKey{"PART", &OVGFeatMsgResult::partitions},
      JsonKey{"DISK_SIZE", &OVGFeatMsgResult::diskSize},
      JsonKey{"CUR_OVG_SIZE", &OVGFeatMsgResult::currentSize},
      JsonKey{"EXCEPT_TARGET_SIZE", &OVGFeatMsgResult::sizeExceptTarget},
      JsonKey{"CUR_OVG_PERC", &OVGFeatMsgResult::currentPercentage},
      JsonKey{"MIN_OVG_PERC", &OVGFeatMsgResult::minimumPercentage},
      JsonKey{"MAX_OVG_PERC", &OVGFeatMsgResult::maximumPercentage},
      JsonKey{"RESULT", &OVGFeatMsgResult::result}, JsonKey{"MODE", &OVGFeatMsgResult::mode});

  void Set(OVGFeatMsg& answer) const;
};
