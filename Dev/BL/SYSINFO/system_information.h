// The manager behind `ISIM`.

#pragma once

#include "Dev/BL/SYSINFO/manager.h"

// Nothing calls back into the manager, so its state is two records and a borrowed pointer. It
// deletes itself in `Release`, so it must have been made with `new`, and pointers from the getters
// end with it.
class SysInfoManager : public ISIM {
 public:
  void Release() override { delete this; }
  void Init() override {}
  void SetHOSTOPS(const ICPLManager* platform) override { platform_ = platform; }

  void GetSataToCtrlInfo(SATAProperties*, unsigned int) override {}
  void GetNVMeToCtrlInfo(NVMeProperties*, const char*) override {}
  void GetUSBToCtrlInfo(USBProperties*, unsigned int) override {}

  eSIM_Err UpdateSysInfo() override { return SIM_OK; }
  eSIM_Err UpdateSysInfoForUPPLC(SysInfoForUPPLC*, unsigned char) override { return SIM_OK; }
  eSIM_Err UpdateSysInfoForUPPLC_NoneDevice() override { return SIM_OK; }

  const SysInfo* GetSysInfo() const override { return &host_; }
  const SysInfoUPPLCNonDevice* GetSysInfoForUPPLC_NonDevice() const override { return &summary_; }

  int ReadTrim() override { return 0; }
  int SetTrim(bool) override { return 0; }

 private:
  SysInfo host_;
  SysInfoUPPLCNonDevice summary_;
  // Null until `SetHOSTOPS`; it is not owned, so destroying the manager leaves the platform
  // manager alone.
  const ICPLManager* platform_ = nullptr;
};
