// The exports of the transfer layer of internal SATA drives.

#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/SILAX/scanner.h"
#include "Dev/ZOR/Transfers/factories.h"
#include "Dev/ZOR/Transfers/no_pass_through.h"

namespace {

constexpr wchar_t kModule[] = L"SILAX";

class AtaLibCtrl : public AtaTransferFactory {
 public:
  AtaLibCtrl() : AtaTransferFactory(kModule) {}

  int CreateScanner(ISILCScanner** scanner) override {
    *scanner = new AtaDevScannerMac;
    return SILC_OK;
  }

 private:
  IAtaXfer* Make(AtaDevIndexDetail::ePT kind, const char* devicePath) override {
    if (kind == AtaDevIndexDetail::PT_STUB) return new MacAPT(devicePath);
    return AtaTransferFactory::Make(kind, devicePath);
  }
};

using ScsiLibCtrl = ScsiTransferFactory;

}  // namespace

extern "C" EXPORTED int SILAX_CreateCtrl(IAtaLibCtrl** ctrl) try {
  *ctrl = new AtaLibCtrl;
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG(kModule, Caught, L"std::exception [" << e.what() << L"]");
  return SILC_STD_EXCEPTION;
}

extern "C" EXPORTED int SILAX_CreateScsiCtrl(IScsiLibCtrl** ctrl) try {
  *ctrl = new ScsiLibCtrl(kModule);
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG(kModule, Caught, L"std::exception, what: " << e.what());
  return SILC_STD_EXCEPTION;
}
