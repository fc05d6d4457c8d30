// Questions and firmware for an NVMe drive that the system's own driver serves. The driver carries
// them out; no NVMe command is built here.
//
// All operations throw `NVMeCmdException`.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/ZOR/ZORCommands/nvme_smart_log.h"
#include "Dev/ZOR/ZORCommon/nvme_identify.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

struct NVMeGetFeatureData {
  struct __Feature_Identifier_0Dh_Host_Memory_Buffer {
    bool isEnabled = false;

    void ParseHMBData(const std::vector<uint8_t>& data);
  };
};

class NVMeInboxQueryProperty {
 public:
  explicit NVMeInboxQueryProperty(ISNTXfer* transfer) : transfer_(transfer) {}  // takes it over

  NVMeIdentifyCtrlData GetIdentifyController();
  NVMeIdentifyNsData GetIdentifyNamespace(uint32_t nsid);
  NVMeSmartHealthInfo::List GetSmartHealthInfo(bool extended);  // with what came with NVMe 1.2
  NVMeGetFeatureData::__Feature_Identifier_0Dh_Host_Memory_Buffer GetFeatureHMB();
  void ExtractTelemHostInitDump(std::vector<uint8_t>& dump);

 private:
  std::vector<uint8_t> Query(const char* operation, ISNTXfer::eQueryType type, size_t size,
                             uint32_t nsid = 0);
  void Check(const char* operation, int result);

  const Owned<ISNTXfer> transfer_;
};

class NVMeInboxFwUpdate {
 public:
  explicit NVMeInboxFwUpdate(ISNTXfer* transfer) : transfer_(transfer) {}  // takes it over

  void GetFWSlotInfo();  // fills `slots`
  void DownloadFW(uint32_t length, uint32_t offset, const uint8_t* data);
  void ActivateFW(uint32_t slot);

  ISNTXfer::FWSlotData slots;

 private:
  void _Parse(const ISNTXfer::FWSlotData* record);
  void Check(const char* operation, int result);

  const Owned<ISNTXfer> transfer_;
};
