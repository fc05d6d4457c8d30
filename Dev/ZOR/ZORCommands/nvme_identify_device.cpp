#include "Dev/ZOR/ZORCommands/nvme_identify_device.h"

#include "Dev/Foun/byte_view.h"
#include "Dev/ZOR/ZORCommands/nvme_admin.h"
#include "Dev/ZOR/ZORCommon/nvme_commands.h"

constexpr size_t kDataSize = 4096;

void NVMeIdentifyDevice::IdentifyController() {
  NVMeReport report{__func__};
  report.tellsResults = true;
  std::vector<uint8_t> data(kDataSize);
  const NVMeCQE completion =
      SendNVMeAdmin(*transfer_, nvme::IdentifyController(),
                    {NVMeData::FROM_DRIVE, data.data(), data.size()}, report);

  // Some bridges deliver the data and report an error all the same.
  if (!ByteView(data).HoldsData()) CheckNVMeCompletion(completion, report);
  controller.ParseIdCtrlData(data);
}

void NVMeIdentifyDevice::IdentifyNamespace(uint32_t nsid) {
  const NVMeReport report{__func__, NVMeCmdException::OTHER};
  std::vector<uint8_t> data(kDataSize);
  CheckNVMeCompletion(SendNVMeAdmin(*transfer_, nvme::IdentifyNamespace(nsid),
                                    {NVMeData::FROM_DRIVE, data.data(), data.size()}, report),
                      report);
  nameSpace.ParseIdNsData(data);
}
