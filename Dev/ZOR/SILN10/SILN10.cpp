// The plug-in of NVMe drives on the machine's own buses.

#include "Dev/Foun/export.h"
#include "Dev/ZOR/ZORCommon/plugin.h"
#include "Dev/ZOR/ZORCommon/transfer_factories.h"

namespace {

constexpr wchar_t kModule[] = L"SILN10";

class N00Fact : public ZORObjFactBase {
 public:
  void Release() override { delete this; }
  bool Init() override;

  bool _CreateImp(void** object, const ISILCDevIndex* index, const char* interface) override;
  bool _CanHandle(const ISILCDevIndex* index, const char* interface) override;
  bool _CreateScannerImp(ISILCScanner** scanner) override;

 private:
  static const std::vector<Route<N00Fact>> kRoutes;

  Owned<INVMeLibCtrl> nvme_;
  Owned<INVMeDevIndexDetail> detail_;  // reads the index of each request; null: nothing is made
};

const std::vector<Route<N00Fact>> N00Fact::kRoutes = {};

bool N00Fact::Init() {
  if (!GetControl(kModule, L"NVMe", SILNX_CreateCtrl, nvme_)) return false;
  detail_ = HandedOut<INVMeDevIndexDetail>(
      [this](INVMeDevIndexDetail** parser) { return nvme_->CreateDetailParser(parser); });
  return true;
}

bool N00Fact::_CanHandle(const ISILCDevIndex* index, const char* interface) {
  return FindRoute(kRoutes, *index, interface) != nullptr;
}

bool N00Fact::_CreateImp(void** object, const ISILCDevIndex* index, const char* interface) try {
  const auto* route = FindRoute(kRoutes, *index, interface);
  return route != nullptr && (this->*route->make)(object, *index);
} catch (const std::exception& e) {
  TP_LOG(kModule, Failure, L"std::exception[" << e.what() << L"]");
  return false;
}

bool N00Fact::_CreateScannerImp(ISILCScanner** scanner) {
  return nvme_ && nvme_->CreateScanner(scanner) == SILC_OK && *scanner != nullptr;
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  return NewFactory<N00Fact>(kModule, factory);
}
