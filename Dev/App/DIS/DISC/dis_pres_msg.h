// A command for the diagnostic scan: {"CMD_TYPE":1,"DISK_INDEX":2}.

#pragma once

#include <cstdint>
#include <string>

class DISPresMsg {
 public:
  enum Command : uint32_t {
    kDiskInfo = 0,
    kFullScan = 1,
    kRecoverFullScan = 2,
    kPauseFullScan = 3,
    kResumeFullScan = 4,
    kShortScan = 5,
    kRecoverShortScan = 6,
    kExtendedSelfTest = 7,
    kShortSelfTest = 8,
    kStop = 9,
    kNoCommand = 10,
  };

  // A missing number is 0. False, and logged, when the text is no such message.
  bool Parse(const std::string& text);

  uint32_t cmdType = kNoCommand;
  uint32_t diskIndex = 0;
  bool hasDiskIndex = false;
};
