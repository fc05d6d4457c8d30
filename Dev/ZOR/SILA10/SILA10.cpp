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

bool A00Fact::_CreateImp(void** object, const ISILCDevIndex* index, const char* interface) try {
  const auto* route = FindRoute(kRoutes, *index, interface);
  return route != nullptr && (this->*route->make)(object, *index);
} catch (const std::exception& e) {
  TP_LOG(kModule, Failure, L"std::exception[" << e.what() << L"]");
  return false;
}

bool A00Fact::_CreateScannerImp(ISILCScanner** scanner) {
  return GetScanner(kModule, *ata_, scanner);
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  return NewFactory<A00Fact>(kModule, factory);
}
