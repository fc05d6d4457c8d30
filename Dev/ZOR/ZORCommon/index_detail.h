// The detail texts of device indexes: one small JSON object each. Scanners write them, transfer
// factories and plug-ins read them to decide how a drive is reached.
//
// Every text carries "VER" 1; another version is rejected. A rejected text changes nothing. The ATA
// and USB readers let the JSON library's exception out when a member has the wrong type; the NVMe
// reader logs it.

#pragma once

#include <cstdint>
#include <string>

#include "Dev/ZOR/ZORCommon/nvme_controller.h"

// Internal SATA drives, and drives behind USB bridges.
class AtaDevIndexDetail {
 public:
  enum ePT : int32_t {
    PT_NONE = 0,
    PT_SAT = 1,   // ATA pass-through; SCSI commands unchanged
    PT_STUB = 2,  // no pass-through
    PT_SNT = 3,   // the bridge translates SCSI commands to NVMe
  };

  void SetPT(ePT kind) { passThrough_ = kind; }
  ePT GetPT() const { return passThrough_; }
  void SetPhysicalDriveNum(int32_t number) { driveNumber_ = number; }
  int32_t GetPhysicalDriveNum() const { return driveNumber_; }
  void SetIsRIRA(bool portable) { portable_ = portable; }  // written only, never read back
  bool GetIsRIRA() const { return portable_; }
  void SetDevPath(std::string path) { path_ = std::move(path); }
  std::string GetDevPath() const { return path_; }

  std::string ToStr() const;
  bool Parse(const std::string& text);

 private:
  ePT passThrough_ = PT_NONE;
  int32_t driveNumber_ = -1;
  bool portable_ = false;
  std::string path_;
};

using UsbAtaDevIndexDetail = AtaDevIndexDetail;

// Everything that the USB scanner finds, memory cards and flash drives included.
class UsbDevIndexDetail {
 public:
  enum ePT : int32_t {
    PT_NONE = 0,
    PT_SAT = 1,
    PT_SNT = 3,
    PT_RAW_DISK = 4,
    PT_NVME_TUNNEL = 5,
  };
  enum eDevType : int32_t {
    DEV_UNSET = 0,
    DEV_BRIDGED_DRIVE = 1,
    DEV_SD_CARD = 2,
    DEV_FLASH_DRIVE = 3,
    DEV_REMOVABLE = 4,  // not known yet whether card or flash drive; its text is rejected
    DEV_NVME_SD_CARD = 5,
  };
  // The controller's code byte, as the card reports it.
  enum eSDC_UFD_CtrlType : int32_t { CTRL_NOT_PROBED = 0 };

  void SetPT(ePT kind) { passThrough_ = kind; }
  ePT GetPT() const { return passThrough_; }
  void SetDevType(eDevType type) { deviceType_ = type; }  // written only, never read back
  eDevType GetDevType() const { return deviceType_; }
  void SetPhysicalDriveNum(int32_t number) { driveNumber_ = number; }
  int32_t GetPhysicalDriveNum() const { return driveNumber_; }
  void SetSDC_UFDCtrlType(eSDC_UFD_CtrlType type) { controller_ = type; }
  eSDC_UFD_CtrlType GetSDC_UFDCtrlType() const { return controller_; }
  void SetDevPath(std::string path) { path_ = std::move(path); }
  std::string GetDevPath() const { return path_; }

  std::string ToStr() const;
  bool Parse(const std::string& text);

 private:
  ePT passThrough_ = PT_NONE;
  eDevType deviceType_ = DEV_UNSET;
  int32_t driveNumber_ = -1;
  eSDC_UFD_CtrlType controller_ = CTRL_NOT_PROBED;
  std::string path_;
};

// NVMe controllers. Also reads the text of a drive behind a USB-NVMe bridge.
class NVMeDevIndexDetail : public INVMeDevIndexDetail {
 public:
  // `module` is the word under which failures are logged; it must live as long as the object.
  explicit NVMeDevIndexDetail(const wchar_t* module = L"SILNX") : module_(module) {}
  NVMeDevIndexDetail(const DEVICE_BDF& controller, const wchar_t* module = L"SILNX")
      : module_(module), controller_(controller) {}

  void Release() const override { delete this; }
  int Parse(const char* text) override;
  eZOR_NVMeDriver GetDriverType() const override { return controller_.driver; }
  eNVMELINK_PTType GetPTType() const override { return controller_.passThrough; }
  const char* GetDeviceName() const override;
  int GetPDCount() const override { return static_cast<int>(controller_.physicalDrives.size()); }
  const char* GetNSPath(unsigned position) const override;

  std::string ToStr() const;
  DEVICE_BDF GetBDF() const { return controller_; }

 private:
  const wchar_t* module_;
  DEVICE_BDF controller_;
};

// The same, logging as the USB transfer layer.
class UsbNVMeDevIndexDetail : public NVMeDevIndexDetail {
 public:
  UsbNVMeDevIndexDetail() : NVMeDevIndexDetail(L"SILUX") {}
};
