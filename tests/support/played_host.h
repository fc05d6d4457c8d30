// A system information manager that knows what a test tells it.

#pragma once

#include "Dev/BL/SYSINFO/manager.h"

class PlayedHost : public ISIM {
 public:
  SysInfoUPPLCNonDevice computer;
  SysInfoForUPPLC controller;  // of every drive; its device id gets the disk's number

  void Release() override {}
  void Init() override {}
  void SetHOSTOPS(const ICPLManager*) override {}
  void GetSataToCtrlInfo(SATAProperties*, unsigned) override {}
  void GetNVMeToCtrlInfo(NVMeProperties*, const char*) override {}
  void GetUSBToCtrlInfo(USBProperties*, unsigned) override {}
  eSIM_Err UpdateSysInfo() override { return SIM_OK; }
  eSIM_Err UpdateSysInfoForUPPLC(SysInfoForUPPLC* record, unsigned char disk) override {
    *record = controller;
    record->driverInfo.deviceId += std::to_string(disk);
    return SIM_OK;
  }
  eSIM_Err UpdateSysInfoForUPPLC_NoneDevice() override { return SIM_OK; }
  const SysInfo* GetSysInfo() const override { return &all_; }
  const SysInfoUPPLCNonDevice* GetSysInfoForUPPLC_NonDevice() const override { return &computer; }
  int ReadTrim() override { return 0; }
  int SetTrim(bool) override { return 0; }

 private:
  SysInfo all_;
};
