// Who an NVMe drive behind a USB bridge is, and who the bridge is, by vendor commands of the
// bridge.

#pragma once

#include <cstdint>
#include <string>

#include "Dev/ZOR/ZORCommon/nvme_identify.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// The getters throw `NVMeCmdException` and then leave their argument as it was. A drive that says
// it isn't ready has answered when it delivers data all the same.
class SNTIdentify {
 public:
  explicit SNTIdentify(IScsiXfer* transfer) : transfer_(transfer) {}  // takes it over

  void GetCtrlData(NVMeIdentifyCtrlData& data);
  void GetNsData(NVMeIdentifyNsData& data);
  void GetBBVersion(std::string& version);  // of the bridge's firmware, six hexadecimal digits

  // The number that tells which firmware fits the drive. False, and `rbuf` untouched, on any
  // refusal, also of a drive that isn't ready: a 0 would stand for other hardware.
  bool GetRBuf(uint32_t& rbuf);

  // Whether the drive with this device path takes the identify command. Logs nothing.
  static bool TryGetCtrlData(const char* devicePath);

 private:
  Owned<IScsiXfer> transfer_;
};
