// The plug-in of internal SATA drives and SCSI disks.

#include "Dev/Foun/export.h"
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

class A00Fact : public ZORObjFactBase {
 public:
  void Release() override { delete this; }
  bool Init() override;

  bool _CreateImp(void** object, const ISILCDevIndex* index, const char* interface) override;
  bool _CanHandle(const ISILCDevIndex* index, const char* interface) override;
  bool _CreateScannerImp(ISILCScanner** scanner) override;

 private:
  static const std::vector<Route<A00Fact>> kRoutes;

  // Makes an object that needs nothing but a transfer.
  template <class Object>
  bool OnAta(void** object, const ISILCDevIndex& index) {
    auto transfer = TransferFrom(*ata_, &IAtaLibCtrl::CreateXfer, index);
    return MakeOn<Object>(kModule, std::move(transfer), object, false);
  }

  Owned<IAtaLibCtrl> ata_{new NullAtaLibCtrl};
  Owned<IScsiLibCtrl> scsi_;
};

const std::vector<Route<A00Fact>> A00Fact::kRoutes = {};

bool A00Fact::Init() {
  return GetControl(kModule, L"Ata", SILAX_CreateCtrl, ata_) &&
         GetControl(kModule, L"SCSI", SILAX_CreateScsiCtrl, scsi_);
}

bool A00Fact::_CanHandle(const ISILCDevIndex* index, const char* interface) {
  return FindRoute(kRoutes, *index, interface) != nullptr;
}

bool A00Fact::_CreateImp(void** object, const ISILCDevIndex* index, const char* interface) {
  return MakeByRoute(kModule, *this, kRoutes, object, *index, interface);
}

bool A00Fact::_CreateScannerImp(ISILCScanner** scanner) {
  return GetScanner(kModule, *ata_, scanner);
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  return NewFactory<A00Fact>(kModule, factory);
}
