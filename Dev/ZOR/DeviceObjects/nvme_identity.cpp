#include "Dev/ZOR/DeviceObjects/nvme_identity.h"

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/DeviceObjects/vendor_key.h"
#include "Dev/ZOR/ZORCommands/bridge_identify.h"
#include "Dev/ZOR/ZORCommands/inbox_nvme.h"
#include "Dev/ZOR/ZORCommands/nvme_identify_device.h"
#include "Dev/ZOR/ZORCommands/nvme_vendor_mode.h"
#include "Dev/ZOR/ZORCommands/translated_inquiry.h"

namespace {

constexpr uint32_t kFirstNamespace = 1;

void TakeNames(DriveIdentity& drive, const NVMeIdentifyCtrlData& controller) {
  drive.serialNumber = controller.SerialNumber;
  drive.modelNumber = controller.ModelNumber;
  drive.manufacturer = controller.Vendor;
  drive.firmwareRevision = controller.FirmwareRevision;
  drive.furtherText = controller.VendorText;
}

// 0 when the drive states a size that no number holds.
void TakeSize(DriveIdentity& drive, const NVMeIdentifyNsData& nameSpace) {
  drive.maxLba = nameSpace.NCAP;
  const unsigned exponent = nameSpace.formatInUse.LBADS;
  drive.sectorSize = exponent < 64 ? uint64_t{1} << exponent : 0;
}

}  // namespace

// ---- By NVMe commands ----

int NvmeDrive::Execute() {
  return Frame(module_).Run([this] { Identify(); });
}

NVMeIdentifyCtrlData NvmeDrive::Identify() {
  NVMeIdentifyDevice device(transfer_->Clone());
  device.IdentifyController();
  TakeNames(*this, device.controller);
  device.IdentifyNamespace(kFirstNamespace);
  TakeSize(*this, device.nameSpace);
  return device.controller;
}

NativeNvmeDrive::NativeNvmeDrive(const wchar_t* module, Owned<INVMeXfer> transfer)
    : NvmeDrive(module, std::move(transfer)) {
  isSolidState = isTrimSupported = true;
}

int NativeNvmeDrive::Execute() {
  return Frame(module_).Run([this] {
    isHostBufferSupported = Identify().HMBSupported != 0;
    ReadVendorBuffer();
  });
}

namespace {

uint32_t VendorNumber(const char* name) {
  auto code = VendorKey(name, 4);
  const WipeAtEnd wipe(code);
  return ByteView(code).Little32(0);
}

// For a way out that has a failure of its own to report.
void TryToClose(NVMeVuEnable& vendorMode, const NVMeVendorKey& key) try {
  vendorMode.DisableCommand(key);
} catch (...) {
}

}  // namespace

void NativeNvmeDrive::ReadVendorBuffer() {
  const NVMeVendorKey key{VendorNumber("NvmeVendorCode"), VendorNumber("NvmeVendorOpen"),
                          VendorNumber("NvmeVendorClose"),
                          VendorKey("NvmeVendorKey", NVMeVendorKey::kSize)};

  NVMeVuReadBuffer::ReadBufferData buffer;
  NVMeVuEnable vendorMode(transfer_->Clone());
  vendorMode.EnableCommand(key);
  try {
    NVMeVuReadBuffer(transfer_->Clone()).GetReadBufferData(buffer);
  } catch (...) {
    TryToClose(vendorMode, key);
    throw;
  }
  readBuffer = buffer.text;
  vendorMode.DisableCommand(key);
}

// ---- Through the system's driver ----

TranslatedDrive::TranslatedDrive(const wchar_t* module, Owned<ISNTXfer> transfer)
    : module_(module), transfer_(std::move(transfer)) {
  isSolidState = isTrimSupported = true;
}

int TranslatedDrive::Execute() {
  return Frame(module_).Run([this] { _ExecuteScsiDisk(); });
}

void TranslatedDrive::_ExecuteScsiDisk() {
  SNTInquiryDevice inquiry(transfer_->Clone());
  inquiry.Inquiry();
  modelNumber = inquiry.productIdentification;
  firmwareRevision = inquiry.productRevisionLevel;
  const std::string serial = inquiry.GetUnitSerialNo();
  if (!serial.empty()) serialNumber = serial;
  TakeActiveRevision();

  SNTReadCapacity capacity(transfer_->Clone());
  capacity.ReadCapacity();
  maxLba = capacity.lastLogicalBlockAddress;
  sectorSize = capacity.blockLength;
}

// INQUIRY has room for half a revision only. A drive that doesn't tell its slots keeps that.
void TranslatedDrive::TakeActiveRevision() {
  Frame(module_, "_ExecuteScsiDisk").Run([this] {
    NVMeInboxFwUpdate firmware(transfer_->Clone());
    firmware.GetFWSlotInfo();
    const unsigned active = firmware.slots.activeSlot;
    if (active < 1 || active > 8 || active > firmware.slots.count) return;
    const auto& revision = firmware.slots.revisions[active - 1];
    firmwareRevision = std::string(revision, sizeof revision);
  });
}

SystemNvmeDrive::SystemNvmeDrive(const wchar_t* module, Owned<ISNTXfer> transfer)
    : TranslatedDrive(module, std::move(transfer)), service_(module, transfer_->GetCtrlPath()) {}

int SystemNvmeDrive::Execute() {
  const Frame frame(module_);
  return frame.Run([this] { _ExecuteIdentify(); },
                   [&](int) {
                     TP_LOG_AS("Execute", module_, Progress, L"Trying treating as SCSI device");
                     return frame.Run([this] { _ExecuteScsiDisk(); });
                   });
}

void SystemNvmeDrive::_ExecuteIdentify() {
  constexpr uint32_t kController = 0;
  const auto ask = [&](uint32_t kind, const wchar_t* module, const wchar_t* failure) {
    std::vector<uint8_t> data(4096);
    const int result = service_.Identify("_ExecuteIdentifyCtrlNs", kind, data);
    if (result == SystemNvmeService::ANSWERED) return data;
    TP_LOG_AS("_ExecuteIdentify", module, Failure, failure << result);
    throw NVMeCmdException(NVMeCmdException::OTHER, static_cast<uint32_t>(transfer_->lastError),
                           nullptr);
  };
  NVMeIdentifyCtrlData controller;
  controller.ParseIdCtrlData(ask(kController, module_, L"ExecuteIdentify failed, err: "));
  NVMeIdentifyNsData nameSpace;
  nameSpace.ParseIdNsData(ask(kFirstNamespace, L"ZORCommands", L"DataIn failed, eNSIDrr: "));

  TakeNames(*this, controller);
  TakeSize(*this, nameSpace);
  isHostBufferSupported = controller.HMBSupported != 0;
  nvmeStandard = controller.NVMeVersion;
}

// ---- Behind a USB bridge ----

BridgedNvmeDrive::BridgedNvmeDrive(const wchar_t* module, Owned<IScsiXfer> transfer)
    : module_(module), transfer_(std::move(transfer)) {
  isSolidState = isTrimSupported = true;
  TakeController({});
  TakeSize(*this, {});
}

int BridgedNvmeDrive::Execute() {
  return Frame(module_, "Execute", kBridgeIdentityWords).Run([this] {
    _GetCtrlIdentify();
    _GetNsIdentify();
  });
}

void BridgedNvmeDrive::_GetCtrlIdentify() {
  NVMeIdentifyCtrlData controller;
  SNTIdentify(transfer_->Clone()).GetCtrlData(controller);
  TakeController(controller);
}

void BridgedNvmeDrive::_GetNsIdentify() {
  NVMeIdentifyNsData nameSpace;
  SNTIdentify(transfer_->Clone()).GetNsData(nameSpace);
  TakeSize(*this, nameSpace);
}

void BridgedNvmeDrive::TakeController(const NVMeIdentifyCtrlData& controller) {
  TakeNames(*this, controller);
  readBuffer = controller.RBufText;
  for (Text* text :
       {&serialNumber, &modelNumber, &manufacturer, &firmwareRevision, &furtherText, &readBuffer}) {
    if (text->empty()) text->push_back('\0');
  }
}

const char* BridgedNvmeDrive::BridgeVersion() {
  const int result = Frame(module_, "GetBBVersion", kBridgeIdentityWords).Run([this] {
    SNTIdentify(transfer_->Clone()).GetBBVersion(bridgeVersion_);
  });
  return result == DEV_OK ? bridgeVersion_.c_str() : "";
}
