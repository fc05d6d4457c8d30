#include "Dev/ZOR/ZORCommands/nvme_log_page.h"

#include <cstring>

#include "Dev/ZOR/ZORCommands/nvme_admin.h"
#include "Dev/ZOR/ZORCommon/nvme_commands.h"

namespace {

constexpr size_t kBufferSize = 4096;

constexpr NVMeRefusalText kSelfTestRefusal = {L"NVMe", L"Not GenenericStatus SCT[", L"] SCG[",
                                              L"] SCC[", L"]"};

std::vector<uint8_t> Read(INVMeXfer& transfer, NVMeGetLogPage::eLID page, uint32_t bytes,
                          const NVMeReport& report) {
  std::vector<uint8_t> data(kBufferSize);
  CheckNVMeCompletion(SendNVMeAdmin(transfer, nvme::GetLogPage(page, bytes),
                                    {NVMeData::FROM_DRIVE, data.data(), data.size()}, report),
                      report);
  return data;
}

}  // namespace

NVMeSmartHealthInfo::List NVMeGetLogPage::GetSmartAndHealthInfo(bool extended) {
  return NVMeSmartHealthInfo::ParseAndCreateSmart(Read(*transfer_, SMART_HEALTH, 512, {__func__}),
                                                  extended);
}

void NVMeGetLogPage::GetDeviceSelfTestInfo(NVMeSelfTestInfo& info) {
  NVMeReport report{__func__};
  report.failed = L"Failed to send command GetLogPage - Self-Test for NVMe";
  report.failedEnd = nullptr;
  report.refusal = &kSelfTestRefusal;
  std::memcpy(&info, Read(*transfer_, SELF_TEST, kBufferSize, report).data(), sizeof info);
}
