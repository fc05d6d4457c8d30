// The plug-in of NVMe drives on the machine's own buses.

#include "Dev/Foun/export.h"
#include "Dev/ZOR/DeviceObjects/authentication.h"
#include "Dev/ZOR/DeviceObjects/nvme_firmware_update.h"
#include "Dev/ZOR/DeviceObjects/nvme_identity.h"
#include "Dev/ZOR/DeviceObjects/nvme_smart_info.h"
#include "Dev/ZOR/ZORCommon/interface_ids.h"
#include "Dev/ZOR/ZORCommon/plugin.h"
#include "Dev/ZOR/ZORCommon/transfer_factories.h"

namespace {

constexpr wchar_t kModule[] = L"SILN10";

class N00Fact : public ZORObjFactBase {
 public:
  bool Init() override;

  bool _CreateImp(void** object, const ISILCDevIndex* index, const char* interface) override;
  bool _CanHandle(const ISILCDevIndex* index, const char* interface) override;
  bool _CreateScannerImp(ISILCScanner** scanner) override;

 private:
  // The pass-through kind in a drive's index decides which object serves an interface. A kind of 0
  // has no authentication, firmware update or SMART.
  struct KindRoute {
    const char* interface;
    std::vector<eNVMELINK_PTType> kinds;
    bool (N00Fact::*make)(void** object, const ISILCDevIndex& index);
  };
  static const std::vector<KindRoute> kRoutes;

  // Transfers to the drive; null when the layer can't make one.
  Owned<INVMeXfer> Native(const ISILCDevIndex& index) {
    return TransferFrom(*nvme_, &INVMeLibCtrl::CreateXfer, index);
  }
  Owned<ISNTXfer> Translation(const ISILCDevIndex& index) {
    return TransferFrom(*nvme_, &INVMeLibCtrl::CreateSNTXfer, index);
  }

  // Makes an object that needs nothing but one of these transfers. Callers look at the object, too:
  // without a transfer the answer is true all the same.
  template <auto Transfer, class Object>
  bool On(void** object, const ISILCDevIndex& index) {
    return MakeOn<Object>(kModule, (this->*Transfer)(index), object, true);
  }

  Owned<INVMeLibCtrl> nvme_;
  Owned<INVMeDevIndexDetail> detail_;  // reads the index of each request; null: nothing is made
};

const std::vector<N00Fact::KindRoute> N00Fact::kRoutes = {
    {kInterfaceDevInfo,
     {NVME_PT_NATIVE, NVME_PT_TRANSLATED},
     &N00Fact::On<&N00Fact::Translation, ZORDevInfoSNTMac>},
    {kInterfaceDevInfo, {NVME_PT_NONE}, &N00Fact::On<&N00Fact::Translation, ZORDevInfoSCSI>},
    {kInterfaceDevInfo, {NVME_PT_NATIVE_3}, &N00Fact::On<&N00Fact::Native, ZORDevInfoNVMe>},

    {kInterfaceDevSsdAuth,
     {NVME_PT_NATIVE, NVME_PT_TRANSLATED},
     &N00Fact::On<&N00Fact::Translation, ZORDevSSDAuthNVMe>},
    {kInterfaceDevSsdAuth,
     {NVME_PT_NATIVE_3},
     &N00Fact::On<&N00Fact::Native, ZORDevSSDAuthNVMeIOCTL>},

    {kInterfaceDevFwUpdate,
     {NVME_PT_TRANSLATED},
     &N00Fact::On<&N00Fact::Translation, ZORDevFWUpdateInbox>},
    {kInterfaceDevFwUpdate,
     {NVME_PT_NATIVE, NVME_PT_NATIVE_3},
     &N00Fact::On<&N00Fact::Native, ZORDevFWUpdateNVMe>},

    {kInterfaceDevSmartInfo,
     {NVME_PT_NATIVE, NVME_PT_NATIVE_3},
     &N00Fact::On<&N00Fact::Native, ZORDevSmartNVMe>},
    {kInterfaceDevSmartInfo,
     {NVME_PT_TRANSLATED},
     &N00Fact::On<&N00Fact::Translation, ZORDevSmartSNTMac>},
};

bool N00Fact::Init() {
  if (!GetControl(kModule, L"NVMe", SILNX_CreateCtrl, nvme_)) return false;
  detail_ = HandedOut<INVMeDevIndexDetail>(
      [this](INVMeDevIndexDetail** parser) { return nvme_->CreateDetailParser(parser); });
  return true;
}

bool N00Fact::_CanHandle(const ISILCDevIndex* index, const char* interface) {
  return index->IntfType() == DeviceInterface::NVME &&
         std::any_of(kRoutes.begin(), kRoutes.end(), [&](const KindRoute& route) {
           return std::strcmp(route.interface, interface) == 0;
         });
}

bool N00Fact::_CreateImp(void** object, const ISILCDevIndex* index, const char* interface) try {
  if (!detail_) {
    TP_LOG(kModule, Failure, L"Required objs are not initialized");
    return false;
  }
  if (!_CanHandle(index, interface) || detail_->Parse(index->Detail()) != 1) return false;

  const eNVMELINK_PTType kind = detail_->GetPTType();
  for (const KindRoute& route : kRoutes) {
    if (std::strcmp(route.interface, interface) == 0 &&
        std::count(route.kinds.begin(), route.kinds.end(), kind) != 0) {
      return (this->*route.make)(object, *index);
    }
  }
  return std::strcmp(interface, kInterfaceDevSsdAuth) != 0;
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
