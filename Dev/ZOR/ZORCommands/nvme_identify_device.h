// IDENTIFY of an NVMe drive.

#pragma once

#include <cstdint>

#include "Dev/ZOR/ZORCommon/nvme_identify.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// Both operations throw `NVMeCmdException`; the records then keep what they held.
class NVMeIdentifyDevice {
 public:
  explicit NVMeIdentifyDevice(INVMeXfer* transfer) : transfer_(transfer) {}  // takes it over

  void IdentifyController();              // fills `controller`
  void IdentifyNamespace(uint32_t nsid);  // fills `nameSpace`

  NVMeIdentifyCtrlData controller;
  NVMeIdentifyNsData nameSpace;

 private:
  Owned<INVMeXfer> transfer_;
};
