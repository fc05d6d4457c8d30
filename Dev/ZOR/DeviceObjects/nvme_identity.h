// Who an NVMe drive is.

#pragma once

#include <string>

#include "Dev/ZOR/DeviceObjects/device_info.h"
#include "Dev/ZOR/DeviceObjects/system_nvme.h"
#include "Dev/ZOR/ZORCommon/nvme_identify.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// Takes NVMe commands, as a card in a reader does.
class NvmeDrive : public DriveIdentity {
 public:
  NvmeDrive(const wchar_t* module, Owned<INVMeXfer> transfer)
      : module_(module), transfer_(std::move(transfer)) {}

  int Execute();

 protected:
  NVMeIdentifyCtrlData Identify();

  const wchar_t* const module_;
  const Owned<INVMeXfer> transfer_;
};

// A drive on the machine's own bus that takes NVMe commands, the maker's among them.
class NativeNvmeDrive : public NvmeDrive {
 public:
  NativeNvmeDrive(const wchar_t* module, Owned<INVMeXfer> transfer);

  // Fails after the identity is read when the installation has no key to the vendor mode.
  int Execute();

 private:
  void ReadVendorBuffer();
};

// Answers SCSI commands, which the system's driver translates.
class TranslatedDrive : public DriveIdentity {
 public:
  TranslatedDrive(const wchar_t* module, Owned<ISNTXfer> transfer);

  int Execute();

 protected:
  void _ExecuteScsiDisk();
  void TakeActiveRevision();

  const wchar_t* const module_;
  const Owned<ISNTXfer> transfer_;
};

// Served by the system's own NVMe driver. Where that doesn't answer, the drive is asked by SCSI.
class SystemNvmeDrive : public TranslatedDrive {
 public:
  SystemNvmeDrive(const wchar_t* module, Owned<ISNTXfer> transfer);

  int Execute();

 private:
  void _ExecuteIdentify();

  SystemNvmeService service_;
};

// A portable drive behind a USB-NVMe bridge. Its texts are never null, and the bridge has a version
// of its own: empty when it refuses.
class BridgedNvmeDrive : public DriveIdentity {
 public:
  BridgedNvmeDrive(const wchar_t* module, Owned<IScsiXfer> transfer);

  int Execute();
  const char* BridgeVersion();

 private:
  void _GetCtrlIdentify();
  void _GetNsIdentify();
  void TakeController(const NVMeIdentifyCtrlData& controller);

  const wchar_t* const module_;
  const Owned<IScsiXfer> transfer_;
  std::string bridgeVersion_;
};

using ZORDevInfoNVMe = DeviceInfo<NativeNvmeDrive>;
using ZORDevInfoSCSI = DeviceInfo<TranslatedDrive>;
using ZORDevInfoSNTMac = DeviceInfo<SystemNvmeDrive>;
using SILUDevInfoNVMe = DeviceInfo<NvmeDrive>;
using ZORUsbNVMeDevInfoSNTVU = DeviceInfo<BridgedNvmeDrive>;
