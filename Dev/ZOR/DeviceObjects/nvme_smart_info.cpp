#include "Dev/ZOR/DeviceObjects/nvme_smart_info.h"

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/DeviceObjects/nvme_identity.h"
#include "Dev/ZOR/ZORCommands/bridge_identify.h"
#include "Dev/ZOR/ZORCommands/bridge_log_page.h"
#include "Dev/ZOR/ZORCommands/nvme_identify_device.h"
#include "Dev/ZOR/ZORCommands/nvme_log_page.h"
#include "Dev/ZOR/ZORCommands/nvme_security.h"
#include "Dev/ZOR/ZORCommands/translated_inquiry.h"

namespace {

// NVMe 1.2 brought ten more attributes.
bool HasMoreAttributes(double nvmeVersion) { return nvmeVersion >= 1.2; }

}  // namespace

// ---- By NVMe commands ----

int NvmeDriveHealth::Execute() {
  return Frame(module_, "Execute", kBridgeSmartWords).Run([this] {
    ReadLog(lock_);
    table.MakeSmartDataBuffer(text);
  });
}

void NvmeDriveHealth::ReadLog(std::mutex& lock) {
  NVMeIdentifyDevice device(transfer_->Clone());
  {
    const std::lock_guard oneAtATime(lock);
    device.IdentifyController();
  }
  NVMeGetLogPage page(transfer_->Clone());
  const std::lock_guard oneAtATime(lock);
  Add(page.GetSmartAndHealthInfo(HasMoreAttributes(device.controller.NVMeVersion)), table.rows);
}

int NativeNvmeHealth::Execute() {
  return Frame(module_).Run([this] {
    ReadLog(ZORLock::GetInstance());
    NVMeSecurityReceive vendorData(transfer_->Clone());
    const std::lock_guard oneAtATime(ZORLock::GetInstance());
    Add(vendorData.GetExtendedSMARTInfo(), table.extendedRows);
    table.MakeSmartDataBuffer(text);
  });
}

// ---- Through the system's driver ----

SystemNvmeHealth::SystemNvmeHealth(const wchar_t* module, Owned<ISNTXfer> transfer)
    : module_(module), transfer_(std::move(transfer)), service_(module, transfer_->GetCtrlPath()) {}

int SystemNvmeHealth::Execute() {
  const Frame frame(module_);
  return frame.Run([this] { return _ExecuteImp(); },
                   [&](int) { return frame.Run([this] { _ExecuteScsiLogSense(); }); });
}

int SystemNvmeHealth::_ExecuteImp() {
  SystemNvmeDrive drive(module_, Owned<ISNTXfer>(transfer_->Clone()));
  if (const int result = drive.Execute(); result != DEV_OK) return result;

  constexpr uint32_t kHealthPage = 2;
  std::vector<uint8_t> page(4096);
  const int result = service_.GetLogPage("_ExecuteGetLogPage", kHealthPage, page);
  if (result != SystemNvmeService::ANSWERED) {
    TP_LOG(module_, Failure, L"DataIn failed, err: " << result);
    throw NVMeCmdException(NVMeCmdException::OTHER, 0, nullptr);
  }
  Add(NVMeSmartHealthInfo::ParseAndCreateSmart(page, HasMoreAttributes(drive.nvmeStandard)),
      table.rows);
  table.MakeSmartDataBuffer(text);
  return DEV_OK;
}

// False, and the temperature untouched, when the drive doesn't tell it.
bool SystemNvmeHealth::_ExecuteScsiLogSense() {
  unsigned char celsius = 0;
  if (!SNTLogSense(transfer_->Clone()).GetTemeperature(celsius)) return false;
  table.temperature = celsius;
  return true;
}

// ---- Behind a USB bridge ----

int BridgedNvmeHealth::Execute() {
  return Frame(module_, "Execute", kBridgeSmartWords).Run([this] { return _Execute(); });
}

int BridgedNvmeHealth::_Execute() {
  NVMeIdentifyCtrlData controller;
  SNTIdentify(transfer_->Clone()).GetCtrlData(controller);

  SNTGetLogPage pages(transfer_->Clone());
  const auto log = pages.GetSmartAndHealthInfo(HasMoreAttributes(controller.NVMeVersion));
  if (log.empty()) {
    TP_LOG(module_, Failure, L"Failed to get smart data");
    return DEV_NO_DATA;
  }
  Add(log, table.rows);
  Add(pages.GetExtendedSmartInfo(), table.extendedRows);  // may be empty
  table.MakeSmartDataBuffer(text);
  return DEV_OK;
}
