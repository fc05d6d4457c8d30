// The export of the transfer layer of internal NVMe drives and of the Thunderbolt portable drive.

#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/SILNX/scanner.h"
#include "Dev/ZOR/Transfers/factories.h"

namespace {

constexpr wchar_t kModule[] = L"SILNX";

class NVMeLibCtrl : public NVMeTransferFactory {
 public:
  NVMeLibCtrl() : NVMeTransferFactory(kModule) {}

  int CreateScanner(ISILCScanner** scanner) override try {
    *scanner = new NVMeDevScannerMac;
    return SILC_OK;
  } catch (const std::exception& e) {
    TP_LOG(kModule, Failure, L"std::exception [" << e.what() << L"]");
    return SILC_STD_EXCEPTION;
  }
};

}  // namespace

extern "C" EXPORTED int SILNX_CreateCtrl(INVMeLibCtrl** ctrl) try {
  *ctrl = new NVMeLibCtrl;
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG(kModule, Failure, L"std::exception [" << e.what() << L"]");
  return SILC_NOT_SENT;
}
