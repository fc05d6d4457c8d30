// Who an ATA or SCSI drive is.

#pragma once

#include <string>

#include "Dev/ZOR/DeviceObjects/device_info.h"
#include "Dev/ZOR/ZORCommon/ata_drive_data.h"
#include "Dev/ZOR/ZORCommon/device_index.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class AtaDrive : public DriveIdentity {
 public:
  // `scsi` leads to the bridge, if there is one; it may be null.
  AtaDrive(const wchar_t* module, Owned<IATAIdentifyDevice> identify, Owned<IAtaXfer> ata,
           Owned<IScsiXfer> scsi);

  int Execute();

 protected:
  const wchar_t* const module_;
  const Owned<IScsiXfer> scsi_;

 private:
  void _ExecuteImp();

  const Owned<IATAIdentifyDevice> identify_;
  const Owned<IAtaXfer> ata_;
};

// Behind a USB-SATA bridge, which has a version of its own.
class BridgedAtaDrive : public AtaDrive {
 public:
  using AtaDrive::AtaDrive;

  const char* BridgeVersion();  // null when the bridge refuses

 private:
  std::string bridgeVersion_;
};

// Answers SCSI commands only.
class ScsiDrive : public DriveIdentity {
 public:
  enum Names {
    AS_GIVEN,
    OEM,  // the vendor in lower case, and the model's name by the vendor for whom it was made
  };

  ScsiDrive(const wchar_t* module, const ISILCDevIndex& index, Names names);

  int Execute();

 private:
  void _ExecuteImp();

  const wchar_t* const module_;
  const Names names_;
  const std::string path_;
};

using ZORDevInfoAta = DeviceInfo<AtaDrive>;
using ZORUsbAtaDevInfo = DeviceInfo<BridgedAtaDrive>;
using ZORDevInfoScsi = DeviceInfo<ScsiDrive>;
using ZORUsbScsiDevInfo = DeviceInfo<ScsiDrive>;
