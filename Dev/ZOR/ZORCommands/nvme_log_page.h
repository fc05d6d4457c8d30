// Log pages of an NVMe drive. Drives behind a SCSI bridge: bridge_log_page.h.

#pragma once

#include <cstdint>

#include "Dev/ZOR/ZORCommands/nvme_smart_log.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// The Device Self-test log as the drive returns it.
struct NVMeSelfTestInfo {
  struct Result {
    uint8_t bytes[28];
  };

  uint8_t currentOperation = 0;
  uint8_t currentCompletion = 0;  // percent
  uint8_t reserved[2] = {};
  Result results[20] = {};  // the latest first
};
static_assert(sizeof(NVMeSelfTestInfo) == 564);

// Both operations throw `NVMeCmdException`.
class NVMeGetLogPage {
 public:
  enum eLID : uint8_t { SMART_HEALTH = 0x02, FIRMWARE_SLOTS = 0x03, SELF_TEST = 0x06 };

  explicit NVMeGetLogPage(INVMeXfer* transfer) : transfer_(transfer) {}  // takes it over

  // `extended` adds the attributes that came with NVMe 1.2.
  NVMeSmartHealthInfo::List GetSmartAndHealthInfo(bool extended);
  void GetDeviceSelfTestInfo(NVMeSelfTestInfo& info);  // untouched on failure

 private:
  Owned<INVMeXfer> transfer_;
};
