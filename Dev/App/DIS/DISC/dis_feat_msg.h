// What the diagnostic scan says. All messages have four numbers; the kind decides what else is in
// them:
//
//   {"DISK_INDEX":255,"ERR_TYPE":6,"ESTIMATED_TIME":1805,"PROGRESS":12,"RESP_TYPE":6,"SCAN_TYPE":0}
//   {"DISK_INDEX":3,"ERR_LIST":null,"ERR_TYPE":0,"RESP_TYPE":2,"SCAN_TYPE":0}

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/App/FeatCommon/json_record.h"

class DISFeatMsg {
 public:
  enum eResponse : uint32_t {
    kDiskInfo = 0,  // with `diskInfo`
    kFullScanEnded = 1,
    kFullScanRecovered = 2,   // with `errors`
    kShortScanEnded = 3,      // or could not start
    kShortScanRecovered = 4,  // with `errors`
    kSelfTestEnded = 5,       // with `selfTestLog`
    kProgress = 6,            // with `progress`, and `estimatedTime` of a scan
    kBlock = 7,               // with `result`
    kStarted = 8,
    kStopping = 9,  // or pausing
    kRefused = 10,
  };
  enum eError : uint32_t {
    kDone = 0,
    kFailed = 1,
    kFoundErrors = 2,  // also: some could not be cured, or volumes could not be looked at
    kStopped = 3,
    kPaused = 4,
    kNoSpace = 5,
    kNoError = 6,  // there is nothing to tell yet
    kNoVolume = 7,
  };
  enum eScan : uint32_t {
    kFullScan = 0,
    kShortScan = 1,
    kShortSelfTest = 2,
    kExtendedSelfTest = 3,
    kNoScan = 4,
  };
  static constexpr uint32_t kNoDisk = 255;

  enum eDIS_ExecResult : uint32_t {
    kSound = 0,
    kDamaged = 1,
    kNotCured = 2,
    kWritten = 4,
    kNoResult = 5,
  };
  // A block of a scan. Nobody is told which sector it was.
  struct DIS_RESULT {
    int32_t block = 0;
    eDIS_ExecResult result = kNoResult;
    uint64_t LBA = 0;
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"BLK_NO", &DIS_RESULT::block}, JsonKey{"EXEC_RESULT", &DIS_RESULT::result},
                 JsonKey{"LBA", &DIS_RESULT::LBA});
  };

  struct DIS_SELF_TEST_LOG {
    uint32_t option = 0;  // 0 short, 1 extended, 2 another test
    uint8_t status = 0;   // as the drive tells it; 0: passed
    uint64_t powerOnHours = 0;
    uint64_t failingLBA = 0;
    static constexpr auto kKeys = JsonKeys(JsonKey{"OPTION", &DIS_SELF_TEST_LOG::option},
                                           JsonKey{"STATUS", &DIS_SELF_TEST_LOG::status},
                                           JsonKey{"POH", &DIS_SELF_TEST_LOG::powerOnHours},
                                           JsonKey{"FAILING_LBA", &DIS_SELF_TEST_LOG::failingLBA});
  };

  struct DIS_SUPPORTED {
    bool shortScan = false, fullScan = false, shortSelfTest = false, extendedSelfTest = false;
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"SHORT_SCAN_SUPPORTED", &DIS_SUPPORTED::shortScan},
                 JsonKey{"FULL_SCAN_SUPPORTED", &DIS_SUPPORTED::fullScan},
                 JsonKey{"SHORT_SMART_SELF_TEST_SUPPORTED", &DIS_SUPPORTED::shortSelfTest},
                 JsonKey{"EXTENDED_SMART_SELF_TEST_SUPPORTED", &DIS_SUPPORTED::extendedSelfTest});
  };

  enum eDriver : uint32_t { kDriverFits = 0, kDriverMissing = 1, kNoDriverNeeded = 2 };

  // What a user wants to know of a disk before he chooses a scan.
  struct DIS_DISK_INFO {
    std::string model;
    uint32_t diskIndex = kNoDisk;
    uint32_t interface = 0;  // 1 SATA, 2 NVMe, 3 USB-SATA, 0 any other
    eDriver driver = kNoDriverNeeded;
    bool isLocked = false, areAllVolumesLocked = false;
    bool hasUsableVolume = false, hasEnoughSpace = false;  // for a short scan
    bool isReadScanExecuted = false, isIntegrityCheckExecuted = false;
    uint64_t capacity = 0;
    uint32_t shortTestTime = 0, extendedTestTime = 0;  // seconds
    uint64_t maxLBA = 0, sectorSize = 0;
    std::vector<DIS_RESULT> readScanErrors, integrityCheckErrors;
    std::vector<DIS_SELF_TEST_LOG> selfTestLog;
    DIS_SUPPORTED supported;
    static constexpr auto kKeys = JsonKeys(
        JsonKey{"MODEL", &DIS_DISK_INFO::model}, JsonKey{"DISK_INDEX", &DIS_DISK_INFO::diskIndex},
        JsonKey{"INTERFACE", &DIS_DISK_INFO::interface},
        JsonKey{"DRIVER_SUPPORT", &DIS_DISK_INFO::driver},
        JsonKey{"DISK_LOCKED", &DIS_DISK_INFO::isLocked},
        JsonKey{"ALL_VOLUMES_LOCKED", &DIS_DISK_INFO::areAllVolumesLocked},
        JsonKey{"AVAIL_VOLUME", &DIS_DISK_INFO::hasUsableVolume},
        JsonKey{"ENOUGH_SPACE", &DIS_DISK_INFO::hasEnoughSpace},
        JsonKey{"READ_SCAN_EXECUTED", &DIS_DISK_INFO::isReadScanExecuted},
        JsonKey{"INTEG_CHECK_EXECUTED", &DIS_DISK_INFO::isIntegrityCheckExecuted},
        JsonKey{"CAPACITY", &DIS_DISK_INFO::capacity},
        JsonKey{"SHORT_EXPECTED_TIME", &DIS_DISK_INFO::shortTestTime},
        JsonKey{"EXTENDED_EXPECTED_TIME", &DIS_DISK_INFO::extendedTestTime},
        JsonKey{"MAX_LBA", &DIS_DISK_INFO::maxLBA},
        JsonKey{"SECTOR_SIZE", &DIS_DISK_INFO::sectorSize},
        JsonKey{"READ_SCAN_ERR", &DIS_DISK_INFO::readScanErrors},
        JsonKey{"INTEG_CHECK_ERR", &DIS_DISK_INFO::integrityCheckErrors},
        JsonKey{"SELF_TEST_LOG_LIST", &DIS_DISK_INFO::selfTestLog},
        JsonKey{"SCAN_SUPPORTED_LIST", &DIS_DISK_INFO::supported});
  };

  explicit DISFeatMsg(eResponse respType) : respType(respType) {}

  std::string ToStr() const;  // empty after a failure

  eResponse respType;
  eError errType = kNoError;
  eScan scanType = kNoScan;
  uint32_t diskIndex = kNoDisk;

  uint8_t progress = 0;       // percent
  int64_t estimatedTime = 0;  // seconds
  DIS_RESULT result;
  std::vector<DIS_RESULT> errors;
  std::vector<DIS_SELF_TEST_LOG> selfTestLog;
  DIS_DISK_INFO diskInfo;
};
