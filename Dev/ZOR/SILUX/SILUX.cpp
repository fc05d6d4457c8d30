// The exports of the transfer layer of portable drives, memory cards and flash drives.

#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/SILUX/scanner.h"
#include "Dev/ZOR/Transfers/factories.h"
#include "Dev/ZOR/Transfers/nvme_tunnel.h"
#include "Dev/ZOR/Transfers/raw_disk.h"

namespace {

constexpr wchar_t kModule[] = L"SILUX";

// What the scanner finds but the three factories of the drive standards don't serve.
class UsbLibCtrl : public IUsbLibCtrl {
 public:
  void Release() override { delete this; }
  int CreateScanner(ISILCScanner** scanner) override {
    *scanner = new UsbDevScannerMac;
    return SILC_OK;
  }
  int CreateXfer(IGenericXfer** transfer, const ISILCDevIndex* index) override {
    return Create<MacGenericXfer>(__func__, UsbDevIndexDetail::PT_RAW_DISK, transfer, *index);
  }
  int CreateNVMeXfer(INVMeXfer** transfer, const ISILCDevIndex* index) override {
    return Create<MacNVMeXferRealtekVU>(__func__, UsbDevIndexDetail::PT_NVME_TUNNEL, transfer,
                                        *index);
  }

 private:
  template <class Transfer, class Interface>
  static int Create(const char* function, UsbDevIndexDetail::ePT kind, Interface** transfer,
                    const ISILCDevIndex& index) try {
    UsbDevIndexDetail detail;
    if (!detail.Parse(DetailOf(index))) return SILC_BAD_DETAIL;
    if (detail.GetPT() != kind) return SILC_WRONG_PASS_THROUGH;
    *transfer = new Transfer(index.DevPath());
    return SILC_OK;
  } catch (const std::exception& e) {
    TP_LOG_AS(function, kModule, Caught, L"std::exception [" << e.what() << L"]");
    return SILC_STD_EXCEPTION;
  }
};

using UsbAtaLibCtrl = AtaTransferFactory;
using UsbScsiLibCtrl = ScsiTransferFactory;
using UsbNVMeLibCtrl = NVMeTransferFactory;

}  // namespace

extern "C" EXPORTED int SILUX_CreateCtrl(IUsbLibCtrl** ctrl) try {
  *ctrl = new UsbLibCtrl;
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG(kModule, Caught, L"std::exception [" << e.what() << L"]");
  return SILC_STD_EXCEPTION;
}

extern "C" EXPORTED int SILUX_CreateAtaCtrl(IAtaLibCtrl** ctrl) try {
  *ctrl = new UsbAtaLibCtrl(kModule);
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG(kModule, Caught, L"std::exception [" << e.what() << L"]");
  return SILC_STD_EXCEPTION;
}

extern "C" EXPORTED int SILUX_CreateScsiCtrl(IScsiLibCtrl** ctrl) try {
  *ctrl = new UsbScsiLibCtrl(kModule);
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG(kModule, Caught, L"std::exception, what: " << e.what());
  return SILC_STD_EXCEPTION;
}

extern "C" EXPORTED int SILUX_CreateNvmeCtrl(INVMeLibCtrl** ctrl) try {
  *ctrl = new UsbNVMeLibCtrl(kModule);
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG(kModule, Failure, L"std::exception [" << e.what() << L"]");
  return SILC_NOT_SENT;
}
