// The system information manager: what the host is, and how each drive is attached to it.
//
//   auto host = HandedOut<ISIM>(GetNewSysInfoManager);
//   host->SetHOSTOPS(platform);
//   host->UpdateSysInfo();
//   const std::string& processor = host->GetSysInfo()->processor.name;
//
// The link operations and `UpdateSysInfoForUPPLC` fill the caller's own record and may run on any
// number of threads. The other updates write the manager's records in place: whoever calls them
// sees to it that nobody reads or updates the same record meanwhile.

#pragma once

#include <cstdint>

#include "Dev/BL/SYSINFO/host_record.h"
#include "Dev/BL/SYSINFO/link_records.h"
#include "Dev/CPL/manager.h"

enum eSIM_Err : int32_t {
  SIM_OK = 1,
  SIM_FAILED = 2,
  SIM_NOTHING = 3,  // an argument is missing, or there is nothing to ask
};

class ISIM {
 public:
  virtual ~ISIM() = default;
  virtual void Release() = 0;
  virtual void Init() = 0;  // does nothing

  // Once, before anything else. The platform manager stays the caller's, and must outlive this one.
  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;

  // How a drive is attached. Drives are named by their disk number ("disk4" is 4), NVMe drives by
  // the device path that their scanner wrote. What is not found out keeps the value that the record
  // had. A USB drive may have to wait for an `UpdateSysInfo` that still reads the ports.
  virtual void GetSataToCtrlInfo(SATAProperties* link, unsigned int disk) = 0;  // nothing here
  virtual void GetNVMeToCtrlInfo(NVMeProperties* link, const char* devicePath) = 0;
  virtual void GetUSBToCtrlInfo(USBProperties* link, unsigned int disk) = 0;

  // Fill the host record; always 1. The first takes seconds, and leaves out operating system, board
  // and memory, which are the third one's.
  virtual eSIM_Err UpdateSysInfo() = 0;
  virtual eSIM_Err UpdateSysInfoForUPPLC(SysInfoForUPPLC* record, unsigned char disk) = 0;
  virtual eSIM_Err UpdateSysInfoForUPPLC_NoneDevice() = 0;

  // Never null; the records live as long as the manager, and each update changes them.
  virtual const SysInfo* GetSysInfo() const = 0;
  virtual const SysInfoUPPLCNonDevice* GetSysInfoForUPPLC_NonDevice() const = 0;

  // The operating system's TRIM setting: 1 on, 0 off or not known.
  virtual int ReadTrim() = 0;
  // Asks the user for administrator rights, and blocks until the answer. 1 done, 0 not.
  virtual int SetTrim(bool enable) = 0;
};

// 1, and a manager that the caller frees with `Release`; 2 when none could be made.
extern "C" int GetNewSysInfoManager(ISIM** out);
