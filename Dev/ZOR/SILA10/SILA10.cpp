// The plug-in of internal SATA drives and SCSI disks.

#include "Dev/Foun/export.h"
#include "Dev/ZOR/DeviceObjects/ata_factory.h"
#include "Dev/ZOR/DeviceObjects/ata_firmware_update.h"
#include "Dev/ZOR/DeviceObjects/ata_orders.h"
#include "Dev/ZOR/DeviceObjects/ata_self_test.h"
#include "Dev/ZOR/DeviceObjects/authentication.h"
#include "Dev/ZOR/ZORCommon/index_detail.h"
#include "Dev/ZOR/ZORCommon/interface_ids.h"
#include "Dev/ZOR/ZORCommon/plugin.h"
#include "Dev/ZOR/ZORCommon/transfer_factories.h"

namespace {

constexpr wchar_t kModule[] = L"SILA10";

// Stands in until `Init`: offers nothing.
struct NullAtaLibCtrl : IAtaLibCtrl {
  void Release() override { delete this; }
  int CreateScanner(ISILCScanner**) override { return 0; }
  int CreateXfer(IAtaXfer**, const ISILCDevIndex*) override { return 0; }
  int CreateIdentifyDevice(IATAIdentifyDevice**, IAtaXfer*, const ISILCDevIndex*) override {
    return 0;
  }
  int CreateSmartDevice(IATASmartDevice**, IAtaXfer*, const ISILCDevIndex*) override { return 0; }
};

class A00Fact : public TableFactory<A00Fact> {
 public:
  A00Fact() : TableFactory(kModule, kRoutes) {}
  bool Init() override;
  bool _CreateScannerImp(ISILCScanner** scanner) override;

 private:
  static const std::vector<Route> kRoutes;

  // Makes an object that needs nothing but a transfer.
  template <class Object>
  bool OnAta(void** object, const ISILCDevIndex& index) {
    auto transfer = TransferFrom(*ata_, &IAtaLibCtrl::CreateXfer, index);
    return MakeOn<Object>(kModule, std::move(transfer), object, false);
  }

  bool ScsiIdentity(void** object, const ISILCDevIndex& index);
  bool AtaIdentity(void** object, const ISILCDevIndex& index);
  bool AtaSmart(void** object, const ISILCDevIndex& index);

  Owned<IAtaLibCtrl> ata_{new NullAtaLibCtrl};
  Owned<IScsiLibCtrl> scsi_;
};

const std::vector<A00Fact::Route> A00Fact::kRoutes = {
    {kInterfaceDevInfo, {DeviceInterface::SCSI}, &A00Fact::ScsiIdentity},
    {kInterfaceDevInfo, {DeviceInterface::SATA}, &A00Fact::AtaIdentity},
    {kInterfaceDevSsdAuth, {DeviceInterface::SATA}, &A00Fact::OnAta<ZORDevSSDAuthAta>},
    {kInterfaceDevSmartInfo, {DeviceInterface::SATA}, &A00Fact::AtaSmart},
    {kInterfaceDevFwUpdate, {DeviceInterface::SATA}, &A00Fact::OnAta<ZORDevFWUpdateAta>},
    {kInterfaceDevVuEnable, {DeviceInterface::SATA}, &A00Fact::OnAta<ZORDevVUEnableAta>},
    {kInterfaceDevVuDisable, {DeviceInterface::SATA}, &A00Fact::OnAta<ZORDevVUDisableAta>},
    {kInterfaceDevSfrRead, {DeviceInterface::SATA}, &A00Fact::OnAta<ZORDevSFRReadAta>},
    {kInterfaceDevSfrWrite, {DeviceInterface::SATA}, &A00Fact::OnAta<ZORDevSFRWriteAta>},
    {kInterfaceDevStandbyImmediate, {DeviceInterface::SATA}, &A00Fact::OnAta<ZORDevSTDBImmAta>},
    {kInterfaceDevSmartSelfTest,
     {DeviceInterface::SATA},
     &A00Fact::OnAta<SILATADevSmartExeOffLine>},
    {kInterfaceDevSmartDisableOffline,
     {DeviceInterface::SATA},
     &A00Fact::OnAta<ZORDevSmartDisableOffLineAta>},
};

bool A00Fact::Init() {
  return GetControl(kModule, L"Ata", SILAX_CreateCtrl, ata_) &&
         GetControl(kModule, L"SCSI", SILAX_CreateScsiCtrl, scsi_);
}

bool A00Fact::ScsiIdentity(void** object, const ISILCDevIndex& index) {
  *object = new ZORDevInfoScsi(kModule, index, ScsiDrive::AS_GIVEN);
  return true;
}

bool A00Fact::AtaIdentity(void** object, const ISILCDevIndex& index) {
  const auto passThrough = PassThrough(index);
  if (!passThrough) return false;
  Owned<IScsiXfer> scsi;
  if (passThrough == AtaDevIndexDetail::PT_SAT) {
    int result = 0;
    scsi = HandedOut<IScsiXfer>(
        [&](IScsiXfer** out) { return result = scsi_->CreateXfer(out, &index); });
    if (!scsi) {
      TP_LOG_AS("_CreateImpImp", kModule, Failure,
                L"Failed to create the SCSI transfer, ret: " << result);
    }
  }
  return MakeAtaIdentity<ZORDevInfoAta>(kModule, *ata_, std::move(scsi), index, object);
}

bool A00Fact::AtaSmart(void** object, const ISILCDevIndex& index) {
  return MakeAtaSmartInfo(kModule, *ata_, index, object);
}

bool A00Fact::_CreateScannerImp(ISILCScanner** scanner) {
  return GetScanner(kModule, *ata_, scanner);
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  return NewFactory<A00Fact>(kModule, factory);
}
