// The plug-in that scans drives behind USB bridges, with SATA or NVMe inside.

#include "Dev/Foun/export.h"
#include "Dev/ZOR/DeviceObjects/ata_scan.h"
#include "Dev/ZOR/DeviceObjects/usb_nvme_scan.h"
#include "Dev/ZOR/ZORCommon/interface_ids.h"
#include "Dev/ZOR/ZORCommon/plugin.h"
#include "Dev/ZOR/ZORCommon/transfer_factories.h"

namespace {

constexpr wchar_t kModule[] = L"SILU15";
constexpr wchar_t kNvmeModule[] = L"SILU17";  // the word of all that concerns these drives

class U05Fact : public TableFactory<U05Fact> {
 public:
  U05Fact() : TableFactory(kModule, kRoutes) {}
  bool Init() override {
    return GetControl(kModule, L"Ata", SILUX_CreateAtaCtrl, ata_) &&
           GetControl(kModule, L"SCSI", SILUX_CreateScsiCtrl, scsi_);
  }
  bool IsReady() const { return ata_ && scsi_; }

 private:
  static const std::vector<Route> kRoutes;

  template <class Object>
  bool OnAta(void** object, const ISILCDevIndex& index) {
    auto transfer = TransferFrom(*ata_, &IAtaLibCtrl::CreateXfer, index);
    return MakeOn<Object>(kModule, std::move(transfer), object, false);
  }
  template <class Object>
  bool OnScsi(void** object, const ISILCDevIndex& index) {
    auto transfer = TransferFrom(*scsi_, &IScsiLibCtrl::CreateXfer, index);
    return MakeOn<Object>(kNvmeModule, std::move(transfer), object, false);
  }

  Owned<IAtaLibCtrl> ata_;
  Owned<IScsiLibCtrl> scsi_;
};

const std::vector<U05Fact::Route> U05Fact::kRoutes = {
    {kInterfaceDevDmaRead, {DeviceInterface::USB_SATA}, &U05Fact::OnAta<ZORUsbAtaDevDMARead>},
    {kInterfaceDevDmaWrite, {DeviceInterface::USB_SATA}, &U05Fact::OnAta<ZORUsbAtaDevDMAWrite>},
    {kInterfaceDevDmaRead, {DeviceInterface::USB_NVME}, &U05Fact::OnScsi<ZORUsbNVMeDevReadSCSI>},
    {kInterfaceDevDmaWrite, {DeviceInterface::USB_NVME}, &U05Fact::OnScsi<ZORUsbNVMeDevWriteSCSI>},
};

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  return NewFactory<U05Fact>(kModule, factory);
}
