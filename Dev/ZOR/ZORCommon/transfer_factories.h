// What the transfer layers offer to the device-family plug-ins.
//
// A creating operation stores a new object and answers 1, or answers another `eSILC_Err` and writes
// nothing. The index's detail text decides what is made. Objects belong to the caller and outlive
// the factory.

#pragma once

#include "Dev/ZOR/ZORCommon/ata_drive_data.h"
#include "Dev/ZOR/ZORCommon/nvme_controller.h"
#include "Dev/ZOR/ZORCommon/scanner.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class IAtaLibCtrl {
 public:
  virtual ~IAtaLibCtrl() = default;
  virtual void Release() = 0;
  virtual int CreateScanner(ISILCScanner** scanner) = 0;
  virtual int CreateXfer(IAtaXfer** transfer, const ISILCDevIndex* index) = 0;

  // Both take the transfer over when they answer 1.
  virtual int CreateIdentifyDevice(IATAIdentifyDevice** device, IAtaXfer* transfer,
                                   const ISILCDevIndex* index) = 0;
  virtual int CreateSmartDevice(IATASmartDevice** device, IAtaXfer* transfer,
                                const ISILCDevIndex* index) = 0;
};

class IScsiLibCtrl {
 public:
  virtual ~IScsiLibCtrl() = default;
  virtual void Release() = 0;
  virtual int CreateScanner(ISILCScanner** scanner) = 0;
  virtual int CreateXfer(IScsiXfer** transfer, const ISILCDevIndex* index) = 0;
};

class INVMeLibCtrl {
 public:
  virtual ~INVMeLibCtrl() = default;
  virtual void Release() = 0;
  virtual int CreateScanner(ISILCScanner** scanner) = 0;
  virtual int CreateDetailParser(INVMeDevIndexDetail** parser) = 0;
  virtual int CreateXfer(INVMeXfer** transfer, const ISILCDevIndex* index) = 0;
  virtual int CreateSNTXfer(ISNTXfer** transfer, const ISILCDevIndex* index) = 0;
};

class IUsbLibCtrl {
 public:
  virtual ~IUsbLibCtrl() = default;
  virtual void Release() = 0;
  virtual int CreateScanner(ISILCScanner** scanner) = 0;
  virtual int CreateXfer(IGenericXfer** transfer, const ISILCDevIndex* index) = 0;
  virtual int CreateNVMeXfer(INVMeXfer** transfer, const ISILCDevIndex* index) = 0;
};

// Exports of the three layers.
extern "C" {
int SILAX_CreateCtrl(IAtaLibCtrl** ctrl);
int SILAX_CreateScsiCtrl(IScsiLibCtrl** ctrl);

int SILNX_CreateCtrl(INVMeLibCtrl** ctrl);

int SILUX_CreateCtrl(IUsbLibCtrl** ctrl);
int SILUX_CreateAtaCtrl(IAtaLibCtrl** ctrl);
int SILUX_CreateScsiCtrl(IScsiLibCtrl** ctrl);
int SILUX_CreateNvmeCtrl(INVMeLibCtrl** ctrl);
}
