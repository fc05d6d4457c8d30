#include "Dev/ZOR/ZORCommands/nvme_vendor_mode.h"

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/nvme_admin.h"
#include "Dev/ZOR/ZORCommon/nvme_identify.h"

namespace {

constexpr uint32_t kVendorCommand = 0xC0;

void Exchange(INVMeXfer& transfer, const char* operation, const NVMeAdminCommandSet& command,
              const NVMeData& data) {
  const NVMeCQE completion = SendNVMeAdmin(transfer, command, data, {operation});
  if (completion.Ok()) return;
  TP_LOG_AS(operation, L"ZORCommands", Failure,
            L"Status is not ok, type: " << completion.SCT << L", status: " << completion.SCG);
  throw NVMeCmdException(NVMeCmdException::STATUS_NOT_GOOD, 0, nullptr);
}

}  // namespace

void NVMeVuEnable::Send(const char* operation, const NVMeVendorKey& key, uint32_t order) {
  NVMeAdminCommandSet command;
  command.OPC = kVendorCommand;
  command.CDW10 = key.subCommand;
  command.CDW12 = order;
  Exchange(*transfer_, operation, command,
           {NVMeData::TO_DRIVE, const_cast<uint8_t*>(key.key.data()), key.key.size()});
}

void NVMeVuReadBuffer::GetReadBufferData(ReadBufferData& data) {
  std::vector<uint8_t> buffer(8);
  _DoReadBuffer(buffer);
  _Parse(data, buffer);
}

void NVMeVuReadBuffer::_Parse(ReadBufferData& data, const std::vector<uint8_t>& buffer) {
  const std::vector<uint8_t> inOrder = {buffer[2], buffer[3], buffer[0], buffer[1]};
  data.text = NVMeIdentifyCtrlData::_ExtractByteAsString(inOrder, 0, 3);
}

void NVMeVuReadBuffer::_DoReadBuffer(std::vector<uint8_t>& buffer) {
  NVMeAdminCommandSet command;
  command.OPC = kVendorCommand;
  command.NSID = 0xFFFFFFFF;
  command.CDW10 = 0x00000002;
  command.CDW12 = 0x23000003;
  Exchange(*transfer_, __func__, command, {NVMeData::FROM_DRIVE, buffer.data(), buffer.size()});
}
