// The transfer factories that two layers share. Each logs under the word of the layer that makes
// it.
//
// The pass-through kind in the index's detail text decides which transfer is made.

#pragma once

#include <string>

#include "Dev/ZOR/ZORCommon/index_detail.h"
#include "Dev/ZOR/ZORCommon/transfer_factories.h"

class AtaTransferFactory : public IAtaLibCtrl {
 public:
  explicit AtaTransferFactory(const wchar_t* module) : module_(module) {}

  void Release() override { delete this; }
  int CreateScanner(ISILCScanner**) override { return SILC_FAILED; }  // has none
  int CreateXfer(IAtaXfer** transfer, const ISILCDevIndex* index) override;
  int CreateIdentifyDevice(IATAIdentifyDevice** device, IAtaXfer* transfer,
                           const ISILCDevIndex* index) override;
  int CreateSmartDevice(IATASmartDevice** device, IAtaXfer* transfer,
                        const ISILCDevIndex* index) override;

 protected:
  virtual IAtaXfer* Make(AtaDevIndexDetail::ePT kind, const char* devicePath);  // null: not ours

 private:
  const wchar_t* module_;
};

class ScsiTransferFactory : public IScsiLibCtrl {
 public:
  explicit ScsiTransferFactory(const wchar_t* module) : module_(module) {}

  void Release() override { delete this; }
  int CreateScanner(ISILCScanner**) override { return SILC_FAILED; }  // has none
  int CreateXfer(IScsiXfer** transfer, const ISILCDevIndex* index) override;

 private:
  const wchar_t* module_;
};

// Makes both kinds of transfer for any detail that it can read: the caller chooses.
class NVMeTransferFactory : public INVMeLibCtrl {
 public:
  explicit NVMeTransferFactory(const wchar_t* module) : module_(module) {}

  void Release() override { delete this; }
  int CreateScanner(ISILCScanner**) override { return SILC_FAILED; }  // has none
  int CreateDetailParser(INVMeDevIndexDetail** parser) override;
  int CreateXfer(INVMeXfer** transfer, const ISILCDevIndex* index) override;
  int CreateSNTXfer(ISNTXfer** transfer, const ISILCDevIndex* index) override;

 private:
  const wchar_t* module_;
};
