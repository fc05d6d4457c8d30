// The plug-in that scans internal SATA drives.

#include "Dev/Foun/export.h"
#include "Dev/ZOR/DeviceObjects/ata_scan.h"
#include "Dev/ZOR/ZORCommon/interface_ids.h"
#include "Dev/ZOR/ZORCommon/plugin.h"
#include "Dev/ZOR/ZORCommon/transfer_factories.h"

namespace {

constexpr wchar_t kModule[] = L"SILA15";

class A05Fact : public TableFactory<A05Fact> {
 public:
  A05Fact() : TableFactory(kModule, kRoutes) {}
  bool Init() override { return GetControl(kModule, L"Ata", SILAX_CreateCtrl, ata_); }
  bool IsReady() const { return bool(ata_); }

 private:
  static const std::vector<Route> kRoutes;

  template <class Object>
  bool OnAta(void** object, const ISILCDevIndex& index) {
    auto transfer = TransferFrom(*ata_, &IAtaLibCtrl::CreateXfer, index);
    return MakeOn<Object>(kModule, std::move(transfer), object, false);
  }

  Owned<IAtaLibCtrl> ata_;
};

const std::vector<A05Fact::Route> A05Fact::kRoutes = {
    {kInterfaceDevDmaRead, {DeviceInterface::SATA}, &A05Fact::OnAta<ZORDevDMAReadATA>},
    {kInterfaceDevDmaWrite, {DeviceInterface::SATA}, &A05Fact::OnAta<ZORDevDMAWriteATA>},
};

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  return NewFactory<A05Fact>(kModule, factory);
}
