#include "Dev/ZOR/ZORCommands/nvme_firmware.h"

#include "Dev/ZOR/ZORCommands/nvme_admin.h"

void NVMeFwDownload::DownloadFWImg(uint32_t size, uint32_t offset, const uint8_t* data) {
  NVMeReport report{__func__};
  report.tellsResults = true;
  CheckNVMeCompletion(SendNVMeAdmin(*transfer_, nvme::DownloadFirmware(size, offset),
                                    {NVMeData::TO_DRIVE, const_cast<uint8_t*>(data), size}, report),
                      report);
}

void NVMeFwActivation::ActivateFW(uint32_t slot) {
  NVMeReport report{__func__};
  report.tellsResults = kind_.tellsResults;
  const NVMeCQE completion =
      SendNVMeAdmin(*transfer_, nvme::CommitFirmware(slot, kind_.use), {}, report);
  if (completion.SCT == kind_.agreedType && completion.SCC == kind_.agreedCode) return;
  RefuseNVMeCompletion(completion, report);
}
