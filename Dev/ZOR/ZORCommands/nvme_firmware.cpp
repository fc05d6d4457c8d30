#include "Dev/ZOR/ZORCommands/nvme_firmware.h"

#include "Dev/ZOR/ZORCommands/nvme_admin.h"

void NVMeFwDownload::DownloadFWImg(uint32_t size, uint32_t offset, const uint8_t* data) {
  NVMeAdminCommandSet command;
  command.OPC = 0x11;
  command.CDW10 = size / 4 - 1;
  command.CDW11 = offset / 4;
  NVMeReport report{__func__};
  report.tellsResults = true;
  CheckNVMeCompletion(SendNVMeAdmin(*transfer_, command,
                                    {NVMeData::TO_DRIVE, const_cast<uint8_t*>(data), size}, report),
                      report);
}

void NVMeFwActivation::ActivateFW(uint32_t slot) {
  NVMeAdminCommandSet command;
  command.OPC = 0x10;
  command.CDW10 = (slot & 7) | kind_.use << 3;
  NVMeReport report{__func__};
  report.tellsResults = kind_.tellsResults;
  const NVMeCQE completion = SendNVMeAdmin(*transfer_, command, {}, report);
  if (completion.SCT == kind_.agreedType && completion.SCC == kind_.agreedCode) return;
  RefuseNVMeCompletion(completion, report);
}
