/*
 * Asks ATA and SCSI drives who they are and stores the answers in the `DriveIdentity` fields. Both
 * `Execute` methods run `_ExecuteImp` in a `Frame`, which turns exceptions into results. Fields
 * are filled as the answers arrive, so a late failure leaves the earlier ones set. `BridgeVersion`
 * runs outside that frame and catches its own exceptions.
 */
#include "Dev/ZOR/DeviceObjects/identity.h"

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/ZORCommands/ata_logs.h"
#include "Dev/ZOR/ZORCommands/bridge_identify.h"
#include "Dev/ZOR/ZORCommands/scsi_inquiry.h"

namespace {

// Drives that were made for another vendor have a name of their own.
std::string _ModelNameChangeForOrvendaOEM(const std::string& vendor, const std::string& model) {
  // `rfind` with position 0 tests only the start of the text. The comparison minds case, so the
  // caller lowers the vendor first.
  return vendor.rfind(product::kOemVendorWord, 0) == 0 ? product::kOemModel : model;
}

}  // namespace

AtaDrive::AtaDrive(const wchar_t* module, Owned<IATAIdentifyDevice> identify, Owned<IAtaXfer> ata,
                   Owned<IScsiXfer> scsi)
    : module_(module),
      scsi_(std::move(scsi)),
      identify_(std::move(identify)),
      ata_(std::move(ata)) {}

int AtaDrive::Execute() {
  return Frame(module_).Run([this] { _ExecuteImp(); });
}

void AtaDrive::_ExecuteImp() {
  // A new record each time: flags are only ever set in it.
  IATAIdentifyDevice::IdentifyData data;
  identify_->GetIdentifyData(data);
  serialNumber = data.SerialNumber;
  modelNumber = data.ModelNumber;
  firmwareRevision = data.FirmwareRevision;
  manufacturer = data.ModelPrefix;
  isSolidState = data.IsNonRotating;
  highestSataMode = static_cast<int>(data.SataGeneration);
  currentSataMode = static_cast<int>(data.NegotiatedSpeed);
  ataStandard = static_cast<int>(data.AtaMajorVersion);
  multipleSectors = data.MultipleSectorCount;
  sectorSize = data.LogicalSectorSize;
  worldWideName = data.WorldWideName;
  maxLba = data.UserAddressableSectors;
  isLocked = data.IsSecurityLocked;
  isTrimSupported = data.IsTrimSupported;

  // Internal Mac drives end here with success, and `readBuffer` stays as it was. For others a
  // failed buffer read fails the whole call, though the identity above is already stored.
  if (identify_->IsInternalSSDMac()) return;
  ATAReadBuffer::ReadBufferData buffer;
  ATAReadBuffer(ata_->Clone()).GetReadBufferData(buffer);
  readBuffer = buffer.rbufText;
}

// Asks the bridge on each call. The pointer looks into `bridgeVersion_`, so the next call may
// invalidate it. A failure gives null, while drives without a bridge answer "".
const char* BridgedAtaDrive::BridgeVersion() try {
  SNTIdentify(scsi_->Clone()).GetBBVersion(bridgeVersion_);
  return bridgeVersion_.c_str();
} catch (const NVMeCmdException&) {
  TP_LOG_AS("GetBBVersion", module_, Failure, L"Failed to get version");
  return nullptr;
} catch (const std::exception& e) {
  TP_LOG_AS("GetBBVersion", module_, Failure, L"std exception, what: " << e.what());
  return nullptr;
}

ScsiDrive::ScsiDrive(const wchar_t* module, const ISILCDevIndex& index, Names names)
    : module_(module), names_(names), path_(PathOf(index)) {}

int ScsiDrive::Execute() {
  return Frame(module_).Run([this] { _ExecuteImp(); });
}

void ScsiDrive::_ExecuteImp() {
  SCSIInquiryDevice inquiry(path_.c_str());
  inquiry.Inquiry();
  std::string vendor = inquiry.vendorIdentification;
  std::string model = inquiry.productIdentification;
  // The vendor is lowered only for OEM names, and `manufacturer` below then gets the lowered text,
  // too.
  if (names_ == OEM) {
    vendor = tp_strutils::LowerCase(vendor);
    model = _ModelNameChangeForOrvendaOEM(vendor, model);
  }
  // Stored before the further inquiries, so vendor, model and revision survive if one of those
  // throws.
  firmwareRevision = inquiry.productRevisionLevel;
  modelNumber = model;
  manufacturer = vendor;

  inquiry.InquirySupportedVPD();
  inquiry.InquiryUnitSerialNumber();
  inquiry.InquiryBlockDeviceCharacteristics();
  serialNumber = inquiry.unitSerialNumber;
  isSolidState = inquiry.isNonRotating;

  // A command object of its own on the same path. It comes last: if it fails, only the sector size
  // and the highest address are missing.
  SCSIReadCapacity capacity(path_.c_str());
  capacity.ReadCapacity();
  sectorSize = capacity.blockLength;
  maxLba = capacity.lastLogicalBlockAddress;
}
