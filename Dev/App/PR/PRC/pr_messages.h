// What user interfaces, the update worker and the PSID revert say to each other:
//
//   {"PR_CMD_TYPE":2,"PR_DISK_INDEX":3,"PR_PSID":"...","PR_DISK_REFORMAT":true}
//   {"ERROR_TYPE":0,"PR_DISK_INDEX":255,"PR_SUPPORT":0,"RESP_TYPE":2}

#pragma once

#include <cstdint>
#include <string>

#include "Dev/App/FeatCommon/json_record.h"
#include "Dev/Foun/wipe.h"

// A command, or the image of a secure area that the plug-in has asked for. Leaves no PSID behind.
struct PRPresMsg {
  enum Command : uint32_t {
    kCheckSupport = 1,
    kRevert = 2,
    kImage = 3,  // the update worker's answer
    kRecover = 4,
    kRevertAndRecover = 5,
    kCancel = 6,  // whatever was ordered before and hasn't reached its drive; never answered
  };
  // What came of the download. All other values are failures, too.
  enum eRequestResult : uint32_t {
    kFailed = 0,
    kReady = 1,
    kNoAnswer = 3,  // from the server
    kNetworkError = 6,
    kCancelled = 9
  };

  PRPresMsg() = default;
  PRPresMsg(PRPresMsg&&) = default;
  PRPresMsg& operator=(PRPresMsg&&) = delete;
  ~PRPresMsg() { Wipe(psid); }

  uint32_t cmdType = 0;
  std::string psid;
  uint8_t diskIndex = 255;
  bool reformat = false;

  // Of an image; it repeats what stands above.
  std::string imagePath, zipPath, imageDir;
  eRequestResult result = kFailed;
  bool isForRecovery = false;
  std::string hash, key;

  static constexpr auto kKeys = JsonKeys(
      JsonKey{"PR_CMD_TYPE", &PRPresMsg::cmdType}, JsonKey{"PR_PSID", &PRPresMsg::psid},
      JsonKey{"PR_DISK_INDEX", &PRPresMsg::diskIndex},
      JsonKey{"PR_DISK_REFORMAT", &PRPresMsg::reformat}, JsonKey{"REQ_RESULT", &PRPresMsg::result},
      JsonKey{"PR_RECOV_REVT_UPD_SAREA", &PRPresMsg::isForRecovery},
      JsonKey{"PR_HASH_STR", &PRPresMsg::hash}, JsonKey{"PR_KEY_STR", &PRPresMsg::key});

  // False also when the command changes a drive, and names none.
  bool Parse(const std::string& text);
};

// An answer.
struct PRFeatMsg {
  enum Answer : uint32_t {
    kNotReverted = 0,
    kSupport = 1,  // with `support`
    kReverted = 2,
    kNotRecovered = 3,
    kNotRevertedForRecovery = 4,
    kRecovered = 5,
    kRevertedAndRecovered = 6,
    kRefused = 7,
  };
  enum Error : uint32_t {
    kNoDetail = 0,
    kRevertFailed = 2,  // or the recovery
    kInvalidPsid = 3,
    kNotFormatted = 4,  // but reverted
    kNoNetwork = 5,
    kUserCancelled = 6,
    kNoAllocationSize = 7,  // reverted and formatted, with the usual units
    kPsidRefused = 8,
    kImageNotWritten = 9,  // or the drive needs none
    kNotRevertedHere = 10,
    kNotOpened = 11,
  };
  enum Support : uint32_t {
    kUnsupported = 0,
    kSupported = 1,
    kSystemDisk = 2,
    kNeedsRecovery = 3,  // its secure area has no image
  };

  Answer answer = kRefused;
  Error error = kNoDetail;
  Support support = kUnsupported;
  int diskIndex = 255;  // nobody looks at it

  static constexpr auto kKeys = JsonKeys(
      JsonKey{"RESP_TYPE", &PRFeatMsg::answer}, JsonKey{"ERROR_TYPE", &PRFeatMsg::error},
      JsonKey{"PR_SUPPORT", &PRFeatMsg::support}, JsonKey{"PR_DISK_INDEX", &PRFeatMsg::diskIndex});

  std::string ToStr() const;  // empty when it can't be written
};
