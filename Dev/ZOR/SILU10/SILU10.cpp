// The plug-in of drives behind USB bridges, memory cards and flash drives.

#include "Dev/Foun/export.h"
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

  Owned<IUsbLibCtrl> usb_{new NullUsbLibCtrl};
  Owned<IAtaLibCtrl> ata_;
  Owned<IScsiLibCtrl> scsi_;
  Owned<INVMeLibCtrl> nvme_;
};

const std::vector<Route<U00Fact>> U00Fact::kRoutes = {};

bool U00Fact::Init() {
  return GetControl(kModule, L"Usb", SILUX_CreateCtrl, usb_) &&
         GetControl(kModule, L"Ata", SILUX_CreateAtaCtrl, ata_) &&
         GetControl(kModule, L"SCSI", SILUX_CreateScsiCtrl, scsi_) &&
         GetControl(kModule, L"NVMe", SILUX_CreateNvmeCtrl, nvme_);
}

bool U00Fact::_CanHandle(const ISILCDevIndex* index, const char* interface) {
  return FindRoute(kRoutes, *index, interface) != nullptr;
}

bool U00Fact::_CreateImp(void** object, const ISILCDevIndex* index, const char* interface) try {
  const auto* route = FindRoute(kRoutes, *index, interface);
  return route != nullptr && (this->*route->make)(object, *index);
} catch (const std::exception& e) {
  TP_LOG(kModule, Failure, L"std::exception[" << e.what() << L"]");
  return false;
}

bool U00Fact::_CreateScannerImp(ISILCScanner** scanner) {
  return GetScanner(kModule, *usb_, scanner);
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  return NewFactory<U00Fact>(kModule, factory);
}
