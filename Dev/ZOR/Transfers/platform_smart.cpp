#include "Dev/ZOR/Transfers/platform_smart.h"

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/ata_identify.h"
#include "Dev/ZOR/ZORCommon/drive_address.h"
#include "Dev/ZOR/ZORCommon/errors.h"
#include "mac/registry.h"

int ATASmartService::_GetSMARTPluginInterface() {
  const uint64_t id = RegistryId(transfer_->GetDevPath().c_str(), "smart_if_id:").value_or(0);
  if (id == 0) return SILC_FAILED;
  const auto driver = mac::IOServiceGetMatchingService(mac::IORegistryEntryIDMatching(id));
  if (!driver) return SILC_FAILED;

  mac::IOReturn result = mac::IOCreatePlugInInterfaceForService(
      driver, mac::kIOATASMARTUserClientTypeID, mac::kIOCFPlugInInterfaceID, plugIn_);
  if (result != mac::kIOReturnSuccess) {
    transfer_->lastError = static_cast<int32_t>(result);
    TP_LOG(L"ZORCommands", Failure, L"Failed to create plugin interface for service");
    return SILC_FAILED;
  }
  result = plugIn_.QueryInterface(mac::kIOATASMARTInterfaceID, service_);
  if (result != mac::kIOReturnSuccess || !service_) {
    transfer_->lastError = static_cast<int32_t>(result);
    TP_LOG(L"ZORCommands", Failure, L"Failed to query interface for service");
    return SILC_FAILED;
  }
  return SILC_OK;
}

template <class Read>
void ATASmartService::Ask(const char* function, const wchar_t* failed, Read read) {
  if (!service_ && _GetSMARTPluginInterface() != SILC_OK) {
    TP_LOG_AS(function, L"ZORCommands", Failure, L"Failed to get SMART plugin interface");
    throw ZORCommandsLExcept(SILC_FAILED, static_cast<uint32_t>(transfer_->lastError), nullptr);
  }
  if (const mac::IOReturn result = read(service_); result != mac::kIOReturnSuccess) {
    TP_LOG_AS(function, L"ZORCommands", Failure, failed);
    throw ZORCommandsLExcept(SILC_FAILED, result, nullptr);
  }
}

void ATAIdentifyDeviceMac::GetIdentifyData(IdentifyData& data) try {
  std::vector<uint8_t> block(512);
  _DoIdentifyDevice(block);
  ATAIdentifyDeviceParser::Parse(data, block);
} catch (const ZORCommandsLExcept&) {
  TP_LOG(L"ZORCommands", Failure, L"Failed to get identify data using IOATASMARTInterface");
}

void ATAIdentifyDeviceMac::_DoIdentifyDevice(std::vector<uint8_t>& block) {
  Ask(__func__, L"Failed to get ATA Identify Data", [&](mac::IOATASMARTInterface& service) {
    uint32_t returned = 0;
    return service.GetATAIdentifyData(block.data(), static_cast<uint32_t>(block.size()), &returned);
  });
}

void ATASmartDeviceMac::GetSmartData(ATA_SMART_READ_DATA_SEC& data,
                                     ATA_SMART_THRESHOLD_SEC& thresholds) {
  ATA_SMART_READ_DATA_SEC attributes;
  ATA_SMART_THRESHOLD_SEC limits;
  _DoSmartAttrDevice(attributes);
  _DoSmartThresDevice(limits);
  data = attributes;
  thresholds = limits;
}

void ATASmartDeviceMac::_DoSmartAttrDevice(ATA_SMART_READ_DATA_SEC& sector) {
  Ask(__func__, L"Failed to read ATA SMART Data",
      [&](mac::IOATASMARTInterface& service) { return service.SMARTReadData(sector.bytes); });
}

void ATASmartDeviceMac::_DoSmartThresDevice(ATA_SMART_THRESHOLD_SEC& sector) {
  Ask(__func__, L"Failed to read ATA SMART Data Thresholds",
      [&](mac::IOATASMARTInterface& service) {
        return service.SMARTReadDataThresholds(sector.bytes);
      });
}
