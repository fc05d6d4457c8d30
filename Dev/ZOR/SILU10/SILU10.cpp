// The plug-in of drives behind USB bridges, memory cards and flash drives.

#include <optional>

#include "Dev/Foun/export.h"
#include "Dev/Foun/json.h"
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

class U00Fact : public ZORObjFactBase {
 public:
  void Release() override { delete this; }
  bool Init() override;

  bool _CreateImp(void** object, const ISILCDevIndex* index, const char* interface) override;
  bool _CanHandle(const ISILCDevIndex* index, const char* interface) override;
  bool _CreateScannerImp(ISILCScanner** scanner) override;

 private:
  static const std::vector<Route<U00Fact>> kRoutes;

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

  Owned<IUsbLibCtrl> usb_{new NullUsbLibCtrl};
  Owned<IAtaLibCtrl> ata_;
  Owned<IScsiLibCtrl> scsi_;
  Owned<INVMeLibCtrl> nvme_;
};

// How the bridge passes commands on; none when the index doesn't say it readably.
std::optional<int> PassThrough(const ISILCDevIndex& index) {
  const auto detail = ParseJson(index.Detail() ? index.Detail() : "");
  if (!detail) return std::nullopt;
  return (*detail)["PT_TYPE"].asInt();
}

const std::vector<Route<U00Fact>> U00Fact::kRoutes = {
    // Drives behind USB-SATA bridges.

    // Drives behind USB-NVMe bridges, and NVMe cards in a reader.

    // Memory cards and flash drives.

};

bool U00Fact::Init() {
  return GetControl(kModule, L"Usb", SILUX_CreateCtrl, usb_) &&
         GetControl(kModule, L"Ata", SILUX_CreateAtaCtrl, ata_) &&
         GetControl(kModule, L"SCSI", SILUX_CreateScsiCtrl, scsi_) &&
         GetControl(kModule, L"NVMe", SILUX_CreateNvmeCtrl, nvme_);
}

bool U00Fact::_CanHandle(const ISILCDevIndex* index, const char* interface) {
  const auto* route = FindRoute(kRoutes, *index, interface);
  if (route == nullptr) return false;
  return !route->needsAta || PassThrough(*index) == AtaDevIndexDetail::PT_SAT;
}

bool U00Fact::_CreateImp(void** object, const ISILCDevIndex* index, const char* interface) {
  return MakeByRoute(kModule, *this, kRoutes, object, *index, interface);
}

bool U00Fact::_CreateScannerImp(ISILCScanner** scanner) {
  return GetScanner(kModule, *usb_, scanner);
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  return NewFactory<U00Fact>(kModule, factory);
}
