#include "Dev/ZOR/ZORCommands/inbox_nvme.h"

#include <algorithm>
#include <array>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/nvme_admin.h"

namespace {

constexpr size_t kIdentifySize = 4096;
constexpr size_t kLogSize = 512;

}  // namespace

void NVMeGetFeatureData::__Feature_Identifier_0Dh_Host_Memory_Buffer::ParseHMBData(
    const std::vector<uint8_t>& data) {
  const ByteView feature(data);
  isEnabled = feature.Little64(0) != 0 || feature.Little64(8) != 0;
}

// ---- Questions ----

std::vector<uint8_t> NVMeInboxQueryProperty::Query(const char* operation, ISNTXfer::eQueryType type,
                                                   size_t size, uint32_t nsid) {
  std::vector<uint8_t> reply(size);
  Check(operation, transfer_->ExecuteStorageQueryProperty(type, reply.data(), size, nsid));
  return reply;
}

void NVMeInboxQueryProperty::Check(const char* operation, int result) {
  if (result == SILC_OK) return;
  TP_LOG_AS(operation, L"ZORCommands", Failure, L"QueryProperty failed, err: " << result);
  throw NVMeCmdException(NVMeCmdException::OTHER, static_cast<uint32_t>(transfer_->lastError),
                         nullptr);
}

NVMeIdentifyCtrlData NVMeInboxQueryProperty::GetIdentifyController() {
  NVMeIdentifyCtrlData data;
  data.ParseIdCtrlData(Query(__func__, ISNTXfer::IDENTIFY_CONTROLLER, kIdentifySize));
  return data;
}

NVMeIdentifyNsData NVMeInboxQueryProperty::GetIdentifyNamespace(uint32_t nsid) {
  NVMeIdentifyNsData data;
  data.ParseIdNsData(Query(__func__, ISNTXfer::IDENTIFY_NAMESPACE, kIdentifySize, nsid));
  return data;
}

NVMeSmartHealthInfo::List NVMeInboxQueryProperty::GetSmartHealthInfo(bool extended) {
  return NVMeSmartHealthInfo::ParseAndCreateSmart(
      Query(__func__, ISNTXfer::SMART_HEALTH_LOG, kLogSize), extended);
}

NVMeGetFeatureData::__Feature_Identifier_0Dh_Host_Memory_Buffer
NVMeInboxQueryProperty::GetFeatureHMB() {
  NVMeGetFeatureData::__Feature_Identifier_0Dh_Host_Memory_Buffer feature;
  feature.ParseHMBData(Query(__func__, ISNTXfer::HOST_MEMORY_BUFFER, kIdentifySize));
  return feature;
}

void NVMeInboxQueryProperty::ExtractTelemHostInitDump(std::vector<uint8_t>& dump) {
  Check(__func__, transfer_->ExtractTelemHostInitDump(dump));
}

// ---- Firmware ----

void NVMeInboxFwUpdate::GetFWSlotInfo() {
  // The driver may write as much as it is told, which is more than one record.
  constexpr unsigned kRoom = 512;
  std::array<ISNTXfer::FWSlotData, kRoom / sizeof(ISNTXfer::FWSlotData) + 1> records{};
  const int result = transfer_->InboxGetFWInfo(records.data(), kRoom, kCommandTimeout);
  if (result != SILC_OK) {
    TP_LOG(L"ZORCommands", Failure, L"GetFWInfo failed err[" << result << L"]");
    throw NVMeCmdException(NVMeCmdException::OTHER, static_cast<uint32_t>(transfer_->lastError),
                           nullptr);
  }
  _Parse(records.data());
}

void NVMeInboxFwUpdate::_Parse(const ISNTXfer::FWSlotData* record) {
  slots = *record;
  slots.count = std::min<uint8_t>(slots.count, ISNTXfer::FWSlotData::kSlots);
}

void NVMeInboxFwUpdate::DownloadFW(uint32_t length, uint32_t offset, const uint8_t* data) {
  Check(__func__, transfer_->InboxDownloadFW(length, offset, data, length, kCommandTimeout));
}

void NVMeInboxFwUpdate::ActivateFW(uint32_t slot) {
  Check(__func__, transfer_->InboxActivateFW(slot, kSlowTimeout));
}

void NVMeInboxFwUpdate::Check(const char* operation, int result) {
  if (result == SILC_OK) return;
  TP_LOG_AS(operation, L"ZORCommands", Failure, operation << L" failed, err: " << result);
  // Here a refusal by the drive is a failure like any other.
  throw NVMeCmdException(
      result == SILC_STATUS_NOT_GOOD ? NVMeCmdException::OTHER : NVMeKindOf(result),
      static_cast<uint32_t>(transfer_->lastError), nullptr);
}
