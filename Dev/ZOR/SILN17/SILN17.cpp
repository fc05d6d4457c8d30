// The plug-in of the Thunderbolt portable drive.

#include <cstdio>

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/export.h"
#include "Dev/ZOR/SILN17/thunderbolt_drive.h"
#include "Dev/ZOR/ZORCommon/interface_ids.h"
#include "Dev/ZOR/ZORCommon/plugin.h"
#include "Dev/ZOR/ZORCommon/transfer_factories.h"

namespace {

constexpr wchar_t kModule[] = L"SILN17";
constexpr wchar_t kExportModule[] = L"SINL17";  // as readers of the log know it

// Whether a device path names a PCI device of the maker's: "ven_XXXX" and "dev_XXXX", anywhere.
bool NamesThunderboltDrive(const std::string& text) {
  const std::string path = tp_strutils::LowerCase(text);
  const auto has = [&](const char* tag, unsigned short id) {
    char text[9];
    std::snprintf(text, sizeof text, "%s%04x", tag, unsigned{id});
    return path.find(text) != path.npos;
  };
  return has("ven_", product::kPciVendor) && has("dev_", product::kThunderboltControllerDevice);
}

class N07Fact : public ZORObjFactBase {
 public:
  bool Init() override { return GetControl(kModule, L"NVMe", SILNX_CreateCtrl, m_pNVMeLibCtrl); }

  bool _CreateImp(void** object, const ISILCDevIndex* index, const char* interface) override;
  bool _CanHandle(const ISILCDevIndex* index, const char* interface) override;

 private:
  Owned<INVMeLibCtrl> m_pNVMeLibCtrl;  // null until `Init`
};

bool N07Fact::_CanHandle(const ISILCDevIndex* index, const char* interface) {
  return index->IntfType() == DeviceInterface::NVME &&
         std::strcmp(interface, kInterfacePortableSsd) == 0 && index->DevPath() != nullptr &&
         NamesThunderboltDrive(index->DevPath());
}

bool N07Fact::_CreateImp(void** object, const ISILCDevIndex* index, const char* interface) try {
  *object = nullptr;
  if (!_CanHandle(index, interface)) return false;
  auto transfer = TransferFrom(*m_pNVMeLibCtrl, &INVMeLibCtrl::CreateSNTXfer, *index);
  if (!transfer) return false;
  *object = static_cast<ISIL_PortableSSD*>(
      new ZOR_PortableWithTBMac(nullptr, std::move(transfer), index->DevPath()));
  return true;
} catch (const std::exception& e) {
  TP_LOG(kModule, Failure, L"std::exception[" << e.what() << L"]");
  return false;
}

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  return NewFactory<N07Fact>(kExportModule, factory);
}
