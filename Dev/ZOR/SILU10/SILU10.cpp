// The plug-in of drives behind USB bridges, memory cards and flash drives.

#include "Dev/Foun/export.h"
#include "Dev/ZOR/DeviceObjects/ata_factory.h"
#include "Dev/ZOR/DeviceObjects/ata_self_test.h"
#include "Dev/ZOR/DeviceObjects/authentication.h"
#include "Dev/ZOR/DeviceObjects/cards.h"
#include "Dev/ZOR/DeviceObjects/nvme_firmware_update.h"
#include "Dev/ZOR/DeviceObjects/nvme_identity.h"
#include "Dev/ZOR/DeviceObjects/nvme_smart_info.h"
#include "Dev/ZOR/ZORCommon/index_detail.h"
#include "Dev/ZOR/ZORCommon/interface_ids.h"
#include "Dev/ZOR/ZORCommon/plugin.h"
#include "Dev/ZOR/ZORCommon/transfer_factories.h"

namespace {

constexpr wchar_t kModule[] = L"SILU10";

// Stands in until `Init`: offers nothing.
struct NullUsbLibCtrl : IUsbLibCtrl {
  void Release() override { delete this; }
  int CreateScanner(ISILCScanner**) override { return 0; }
  int CreateXfer(IGenericXfer**, const ISILCDevIndex*) override { return 0; }
  int CreateNVMeXfer(INVMeXfer**, const ISILCDevIndex*) override { return 0; }
};

bool ReachedByAta(const ISILCDevIndex& index) {
  return PassThrough(index) == AtaDevIndexDetail::PT_SAT;
}

class U00Fact : public TableFactory<U00Fact> {
 public:
  U00Fact() : TableFactory(kModule, kRoutes) {}
  bool Init() override;
  bool _CreateScannerImp(ISILCScanner** scanner) override;

 private:
  static const std::vector<Route> kRoutes;

  // Transfers to the drive; null when the layer can't make one.
  Owned<IAtaXfer> Ata(const ISILCDevIndex& index) {
    return TransferFrom(*ata_, &IAtaLibCtrl::CreateXfer, index);
  }
  Owned<IScsiXfer> Scsi(const ISILCDevIndex& index) {
    return TransferFrom(*scsi_, &IScsiLibCtrl::CreateXfer, index);
  }
  Owned<ISNTXfer> Translation(const ISILCDevIndex& index) {
    return TransferFrom(*nvme_, &INVMeLibCtrl::CreateSNTXfer, index);
  }
  Owned<INVMeXfer> Tunnel(const ISILCDevIndex& index) {
    return TransferFrom(*usb_, &IUsbLibCtrl::CreateNVMeXfer, index);
  }
  Owned<IGenericXfer> RawDisk(const ISILCDevIndex& index) {
    int result = 0;
    auto transfer = HandedOut<IGenericXfer>(
        [&](IGenericXfer** out) { return result = usb_->CreateXfer(out, &index); });
    if (!transfer) {
      TP_LOG_AS("_CreateImpImp", kModule, Failure, L"Failed to create Xfer, err: " << result);
    }
    return transfer;
  }

  // Makes an object that needs nothing but one of these transfers.
  template <auto Transfer, class Object, bool WithoutTransfer = false>
  bool On(void** object, const ISILCDevIndex& index) {
    return MakeOn<Object>(kModule, (this->*Transfer)(index), object, WithoutTransfer);
  }

  // Of drives behind USB-SATA bridges.
  bool BridgedIdentity(void** object, const ISILCDevIndex& index);
  bool BridgedSmart(void** object, const ISILCDevIndex& index);

  bool CardIdentity(void** object, const ISILCDevIndex& index);

  Owned<IUsbLibCtrl> usb_{new NullUsbLibCtrl};
  Owned<IAtaLibCtrl> ata_;
  Owned<IScsiLibCtrl> scsi_;
  Owned<INVMeLibCtrl> nvme_;
};

const std::vector<DeviceInterface::eIntfType> kCards = {DeviceInterface::SD_CARD_USB_READER,
                                                        DeviceInterface::USB_FLASH_DRIVE,
                                                        DeviceInterface::SD_CARD_SD_HOST};

const std::vector<U00Fact::Route> U00Fact::kRoutes = {
    // Drives behind USB-SATA bridges.
    {kInterfaceDevInfo, {DeviceInterface::USB_SATA}, &U00Fact::BridgedIdentity},
    {kInterfaceDevSsdAuth,
     {DeviceInterface::USB_SATA},
     &U00Fact::On<&U00Fact::Ata, ZORUsbAtaDevSSDAuth>,
     ReachedByAta},
    {kInterfaceDevSmartInfo, {DeviceInterface::USB_SATA}, &U00Fact::BridgedSmart, ReachedByAta},
    {kInterfaceDevSmartSelfTest,
     {DeviceInterface::USB_SATA},
     &U00Fact::On<&U00Fact::Ata, ZORUsbAtaDevSmartExeOffLine>},

    // Drives behind USB-NVMe bridges.
    {kInterfaceDevInfo,
     {DeviceInterface::USB_NVME},
     &U00Fact::On<&U00Fact::Scsi, ZORUsbNVMeDevInfoSNTVU>},
    {kInterfaceDevSsdAuth,
     {DeviceInterface::USB_NVME},
     &U00Fact::On<&U00Fact::Translation, ZORUsbNVMeDevAuthSNT>},
    {kInterfaceDevSmartInfo,
     {DeviceInterface::USB_NVME},
     &U00Fact::On<&U00Fact::Scsi, ZORUsbNVMeDevSmartSNTVU>},

    // NVMe cards in a reader. For two of the objects the answer is true also without a transfer.
    {kInterfaceDevInfo,
     {DeviceInterface::USB_NVME_SD_CARD},
     &U00Fact::On<&U00Fact::Tunnel, SILUDevInfoNVMe, true>},
    {kInterfaceDevSsdAuth,
     {DeviceInterface::USB_NVME_SD_CARD},
     &U00Fact::On<&U00Fact::Tunnel, SILUDevSSDAuthNVMe, true>},
    {kInterfaceDevSmartInfo,
     {DeviceInterface::USB_NVME_SD_CARD},
     &U00Fact::On<&U00Fact::Tunnel, SILUDevSmartNVMe>},
    {kInterfaceDevFwUpdate,
     {DeviceInterface::USB_NVME_SD_CARD},
     &U00Fact::On<&U00Fact::Tunnel, SILUDevFWUpdateNVMe>},

    // Memory cards and flash drives.
    {kInterfaceDevInfo, kCards, &U00Fact::CardIdentity},
    {kInterfaceDevSsdAuth, kCards, &U00Fact::On<&U00Fact::RawDisk, ZORDevAuthSDCAndUFD>},
};

bool U00Fact::Init() {
  return GetControl(kModule, L"Usb", SILUX_CreateCtrl, usb_) &&
         GetControl(kModule, L"Ata", SILUX_CreateAtaCtrl, ata_) &&
         GetControl(kModule, L"SCSI", SILUX_CreateScsiCtrl, scsi_) &&
         GetControl(kModule, L"NVMe", SILUX_CreateNvmeCtrl, nvme_);
}

bool U00Fact::BridgedIdentity(void** object, const ISILCDevIndex& index) {
  const auto passThrough = PassThrough(index);
  if (!passThrough) return false;
  if (passThrough != AtaDevIndexDetail::PT_SAT) {
    *object = new ZORUsbScsiDevInfo(kModule, index, ScsiDrive::OEM);
    return true;
  }
  auto scsi = Scsi(index);
  return scsi && MakeAtaIdentity<ZORUsbAtaDevInfo>(kModule, *ata_, std::move(scsi), index, object);
}

bool U00Fact::BridgedSmart(void** object, const ISILCDevIndex& index) {
  return MakeAtaSmartInfo(kModule, *ata_, index, object);
}

bool U00Fact::CardIdentity(void** object, const ISILCDevIndex& index) {
  return MakeOn<ZORDevInfoSDCAndUFD>(kModule, RawDisk(index), object, false, index);
}

bool U00Fact::_CreateScannerImp(ISILCScanner** scanner) {
  return GetScanner(kModule, *usb_, scanner);
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  return NewFactory<U00Fact>(kModule, factory);
}
