#include "Dev/ZOR/DeviceObjects/system_nvme.h"

#include "Dev/Foun/device_path.h"
#include "Dev/Foun/logger.h"
#include "mac/registry.h"

std::mutex& ZORLock::GetInstance() {
  static std::mutex lock;
  return lock;
}

SystemNvmeService::Answer SystemNvmeService::Identify(const char* operation, uint32_t kind,
                                                      std::vector<uint8_t>& data) {
  return Ask(operation, [&] { return service_.GetIdentifyData(data.data(), kind); });
}

SystemNvmeService::Answer SystemNvmeService::GetLogPage(const char* operation, uint32_t page,
                                                        std::vector<uint8_t>& data) {
  constexpr uint32_t kDwords = 127;  // counted from 0
  return Ask(operation, [&] { return service_.GetLogPage(data.data(), page, kDwords); });
}

template <class Question>
SystemNvmeService::Answer SystemNvmeService::Ask(const char* operation, Question question) {
  const std::lock_guard oneAtATime(ZORLock::GetInstance());
  if (!service_) _GetSMARTPluginInterface();
  if (service_) return question() == mac::kIOReturnSuccess ? ANSWERED : FAILED;
  TP_LOG_AS(operation, module_, Failure, L"Failed to get SMART plugin interface");
  return FAILED;
}

void SystemNvmeService::_GetSMARTPluginInterface() {
  const auto number = DevPathValue(drive_, "smart_if_id:");
  const uint64_t id = number ? std::stoull(*number) : 0;
  if (id == 0) return;
  const auto driver = mac::IOServiceGetMatchingService(mac::IORegistryEntryIDMatching(id));
  if (!driver) return;
  if (mac::IOCreatePlugInInterfaceForService(driver, mac::kIONVMeSMARTUserClientTypeID,
                                             mac::kIOCFPlugInInterfaceID,
                                             plugIn_) == mac::kIOReturnSuccess) {
    plugIn_.QueryInterface(mac::kIONVMeSMARTInterfaceID, service_);
  }
}
