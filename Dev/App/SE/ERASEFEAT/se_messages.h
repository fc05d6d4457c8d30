// What user interfaces and the secure-erase feature say to each other.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/App/FeatCommon/json_record.h"

// A command.
struct SEPresMsg {
  enum Command : uint32_t { kListUSBDisks = 3, kMakeUSB = 4, kEraseRIRA = 6, kRelinkRIRA = 7 };

  uint32_t cmdType = 0;
  uint8_t diskIndex = 255;
  bool isUefiSupported = false;
  std::wstring usbDriveLetter;
  bool isReformatWanted = false;

  static constexpr auto kKeys = JsonKeys(JsonKey{"SE_CMD_TYPE", &SEPresMsg::cmdType},
                                         JsonKey{"SE_DISK_INDEX", &SEPresMsg::diskIndex},
                                         JsonKey{"SE_IS_UEFI_SUPPORT", &SEPresMsg::isUefiSupported},
                                         JsonKey{"USB_DRV_LETTER", &SEPresMsg::usbDriveLetter},
                                         JsonKey{"SE_DISK_REFORMAT", &SEPresMsg::isReformatWanted});

  // False also when the command is for a drive, and names none.
  bool Parse(const std::string& text);
};

// An answer.
struct SEFeatMsg {
  enum Answer : uint32_t {
    kUSBFailed = 0,  // also: the portable-drive manager is missing
    kUSBMade = 1,
    kProgress = 2,
    kUSBDisks = 4,
    kRefused = 5,
    kErased = 6,     // and formatted, if that was wanted
    kNotErased = 7,  // or not formatted after it
    kRelinked = 8,
  };
  enum Error : uint32_t {
    kNoDetail = 0,
    kUSBError3 = 1,
    kUSBOtherError = 2,
    kDriveRefused = 3,
    kNotFormatted = 4,
    kNoAllocationSize = 5,  // erased and formatted, with the usual units
    kNotBack = 6,           // erased or relinked, but it isn't there any more
  };

  struct USB_INFO {
    std::vector<uint8_t> drive, volume;  // UTF-8
    uint32_t number = 255;

    static constexpr auto kKeys = JsonKeys(JsonKey{"USB_INFO_DRIVE", &USB_INFO::drive},
                                           JsonKey{"USB_INFO_VOLUME", &USB_INFO::volume},
                                           JsonKey{"USB_INFO_PHY_NUM", &USB_INFO::number});
  };

  Answer type = kUSBFailed;
  Error error = kNoDetail;
  uint8_t progress = 0;
  uint8_t diskIndex = 255;
  std::vector<USB_INFO> usbDisks;  // told with `kUSBDisks`

  static constexpr auto kKeys = JsonKeys(
      JsonKey{"RESP_TYPE", &SEFeatMsg::type}, JsonKey{"ERR_TYPE", &SEFeatMsg::error},
      JsonKey{"PROGRESS", &SEFeatMsg::progress}, JsonKey{"DISK_INDEX", &SEFeatMsg::diskIndex});

  std::string ToStr() const;  // empty when it can't be written
};
