#include "Dev/ZOR/Transfers/factories.h"

#include <cerrno>

#include "Dev/Foun/boundary.h"
#include "Dev/ZOR/Transfers/ata_pass_through.h"
#include "Dev/ZOR/Transfers/no_pass_through.h"
#include "Dev/ZOR/Transfers/platform_smart.h"
#include "Dev/ZOR/Transfers/scsi_pass_through.h"
#include "Dev/ZOR/Transfers/translated_nvme.h"
#include "Dev/ZOR/ZORCommands/ata_identify.h"
#include "Dev/ZOR/ZORCommands/ata_smart.h"

namespace {

// Makes a `Transfer` on the controller that the index describes.
template <class Transfer, class Interface>
int CreateOnController(const char* function, const wchar_t* module, Interface** transfer,
                       const ISILCDevIndex& index) {
  return AtBoundary(module, function, SILC_STD_EXCEPTION, [&]() -> int {
    NVMeDevIndexDetail detail(module);
    if (!detail.Parse(index.Detail())) return SILC_BAD_DETAIL;
    *transfer = new Transfer(detail.GetBDF());
    return SILC_OK;
  });
}

// An internal drive is asked by way of the system's own service, any other by commands.
template <class BySystem, class ByCommands, class Interface>
int CreateOnTransfer(const char* function, const wchar_t* module, Interface** device,
                     IAtaXfer* transfer, const ISILCDevIndex& index) try {
  if (index.IntfType() == DeviceInterface::SATA) {
    *device = new BySystem(transfer);
  } else {
    *device = new ByCommands(transfer);
  }
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG_AS(function, module, Caught, L"std::exception [" << e.what() << L"]");
  return SILC_STD_EXCEPTION;
}

}  // namespace

int AtaTransferFactory::CreateXfer(IAtaXfer** transfer, const ISILCDevIndex* index) try {
  AtaDevIndexDetail detail;
  if (!detail.Parse(DetailOf(*index))) return SILC_BAD_DETAIL;
  IAtaXfer* made = Make(detail.GetPT(), index->DevPath());
  if (made == nullptr) return SILC_WRONG_PASS_THROUGH;
  *transfer = made;
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG(module_, Caught, L"std::exception [" << e.what() << L"]");
  return SILC_STD_EXCEPTION;
}

IAtaXfer* AtaTransferFactory::Make(AtaDevIndexDetail::ePT kind, const char* devicePath) {
  return kind == AtaDevIndexDetail::PT_SAT ? new MacSPT(devicePath) : nullptr;
}

int AtaTransferFactory::CreateIdentifyDevice(IATAIdentifyDevice** device, IAtaXfer* transfer,
                                             const ISILCDevIndex* index) {
  return CreateOnTransfer<ATAIdentifyDeviceMac, ATAIdentifyDevice>(__func__, module_, device,
                                                                   transfer, *index);
}

int AtaTransferFactory::CreateSmartDevice(IATASmartDevice** device, IAtaXfer* transfer,
                                          const ISILCDevIndex* index) {
  return CreateOnTransfer<ATASmartDeviceMac, ATASmartDevice>(__func__, module_, device, transfer,
                                                             *index);
}

int ScsiTransferFactory::CreateXfer(IScsiXfer** transfer, const ISILCDevIndex* index) try {
  AtaDevIndexDetail detail;
  if (!detail.Parse(DetailOf(*index))) return SILC_BAD_DETAIL;
  switch (detail.GetPT()) {
    case AtaDevIndexDetail::PT_SNT:
      *transfer = new MacSNT(index->DevPath());
      return SILC_OK;
    case AtaDevIndexDetail::PT_SAT:
      *transfer = new MacSAT(index->DevPath());
      return SILC_OK;
    default:
      TP_LOG(module_, Caught, L"unexpected error occurred, err: " << errno);
      return SILC_FAILED;
  }
} catch (const std::exception& e) {
  TP_LOG(module_, Caught, L"std exception, err: " << e.what());
  return SILC_STD_EXCEPTION;
}

int NVMeTransferFactory::CreateDetailParser(INVMeDevIndexDetail** parser) try {
  *parser = new NVMeDevIndexDetail(module_);
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG(module_, Failure, L"std::exception [" << e.what() << L"]");
  return SILC_STD_EXCEPTION;
}

int NVMeTransferFactory::CreateXfer(INVMeXfer** transfer, const ISILCDevIndex* index) {
  return CreateOnController<MacNVMeXfer>(__func__, module_, transfer, *index);
}

int NVMeTransferFactory::CreateSNTXfer(ISNTXfer** transfer, const ISILCDevIndex* index) {
  return CreateOnController<MacSNTXfer>(__func__, module_, transfer, *index);
}
