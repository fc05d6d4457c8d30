// The plug-in of the maker's portable drives behind USB bridges: their security, whatever drive is
// inside.

#include "Dev/Foun/export.h"
#include "Dev/Foun/json.h"
#include "Dev/ZOR/SILU17/module.h"
#include "Dev/ZOR/SILU17/morvel_drive.h"
#include "Dev/ZOR/SILU17/usb_nvme_drive.h"
#include "Dev/ZOR/SILU17/usb_sata_drive.h"
#include "Dev/ZOR/ZORCommon/index_detail.h"
#include "Dev/ZOR/ZORCommon/interface_ids.h"
#include "Dev/ZOR/ZORCommon/plugin.h"
#include "Dev/ZOR/ZORCommon/transfer_factories.h"

namespace {

// The pass-through kind of a drive's index; PT_NONE when it has none, or one that is no number.
// Nothing when the detail isn't JSON.
std::optional<int> PassThroughOrNone(const ISILCDevIndex& index) {
  const auto detail = ParseJson(DetailOf(index));
  if (!detail) return std::nullopt;
  const Json::Value kind = detail->isObject() ? (*detail)["PT_TYPE"] : Json::Value();
  return kind.isInt() ? kind.asInt() : int{AtaDevIndexDetail::PT_NONE};
}

bool Has(const std::string& path, const char* tag) { return path.find(tag) != std::string::npos; }

bool IsOfTheMaker(const ISILCDevIndex& index) {
  const std::string path = tp_strutils::LowerCase(PathOf(index));
  return Has(path, "ven_orvenda") && Has(path, "prod_rira");
}

class U07Fact : public ZORObjFactBase {
 public:
  bool Init() override;

  // Says yes to more drives than it can make objects for: those go to no other plug-in.
  bool _CanHandle(const ISILCDevIndex* index, const char* interface) override;
  bool _CreateImp(void** object, const ISILCDevIndex* index, const char* interface) override;

 private:
  ISIL_PortableSSD* WithSata(const ISILCDevIndex& index);
  ISIL_PortableSSD* WithNVMe(const ISILCDevIndex& index);

  Owned<IAtaLibCtrl> ata_;
  Owned<IScsiLibCtrl> scsi_;
};

bool U07Fact::Init() {
  return GetControl(kModule, L"ATA", SILUX_CreateAtaCtrl, ata_) &&
         GetControl(kModule, L"SCSI", SILUX_CreateScsiCtrl, scsi_);
}

bool U07Fact::_CanHandle(const ISILCDevIndex* index, const char* interface) {
  return std::strcmp(interface, kInterfacePortableSsd) == 0 &&
         (PassThroughOrNone(*index) == AtaDevIndexDetail::PT_SAT || IsOfTheMaker(*index));
}

bool U07Fact::_CreateImp(void** object, const ISILCDevIndex* index, const char* interface) try {
  *object = nullptr;
  if (!ata_ || !scsi_) {
    TP_LOG(kModule, Failure, L"Required objs are not initialized");
    return false;
  }
  if (std::strcmp(interface, kInterfacePortableSsd) != 0) return false;

  ISIL_PortableSSD* drive = nullptr;
  if (index->IntfType() == DeviceInterface::USB_SATA) drive = WithSata(*index);
  if (index->IntfType() == DeviceInterface::USB_NVME) drive = WithNVMe(*index);
  *object = drive;
  return drive != nullptr;
} catch (const std::exception& e) {
  TP_LOG(kModule, Failure, L"std::exception[" << e.what() << L"]");
  return false;
}

ISIL_PortableSSD* U07Fact::WithSata(const ISILCDevIndex& index) {
  const auto passThrough = PassThroughOrNone(index);
  if (!passThrough) TP_LOG_AS("_CreateImp", kModule, Failure, L"Unexpected error");
  if (passThrough != AtaDevIndexDetail::PT_SAT) return nullptr;

  auto ata = TransferFrom(*ata_, &IAtaLibCtrl::CreateXfer, index);
  if (!ata) return nullptr;
  auto scsi = TransferFrom(*scsi_, &IScsiLibCtrl::CreateXfer, index);
  if (!scsi) return nullptr;
  if (Has(PathOf(index), "morvel")) return new ZOR_UsbAtaWithMorvel(ata.release(), scsi.release());
  return new ZOR_UsbAtaWithSAT(ata.release(), scsi.release());
}

ISIL_PortableSSD* U07Fact::WithNVMe(const ISILCDevIndex& index) {
  if (!IsOfTheMaker(index)) return nullptr;
  auto scsi = TransferFrom(*scsi_, &IScsiLibCtrl::CreateXfer, index);
  if (!scsi) return nullptr;
  return new ZOR_UsbNVMeWithTCG(scsi.release(),
                                Has(tp_strutils::LowerCase(PathOf(index)), "zaphe"));
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  return NewFactory<U07Fact>(kModule, factory, L"std::exception: ", L"");
}
