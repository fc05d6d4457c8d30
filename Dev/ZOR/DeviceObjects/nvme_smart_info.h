// How an NVMe drive is, by its SMART / Health log.
//
// `NvmeSmartInfo` answers for every family. What differs is how the log is read: that is a `Drive`,
// a record of what was found with an `Execute` that fills it.

#pragma once

#include <mutex>
#include <string>
#include <utility>

#include "Dev/ZOR/DeviceObjects/system_nvme.h"
#include "Dev/ZOR/ZORCommands/nvme_smart_table.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

struct NvmeHealth {
  void Clear() { *this = {}; }  // each reading starts anew
  void Add(const NVMeSmartHealthInfo::List& log, std::vector<NVMeSmartHealthAttr>& rows) {
    table.SetNVMeSmartAttribute(log, rows);
    table.SetNVMeSmartAbnormalFlag(log);
  }

  NVMeSmartHealthAttrSetter table;
  std::string text;  // the whole table
};

template <class Drive>
class NvmeSmartInfo : public ISILDevSMARTInfo {
 public:
  template <class... Arguments>
  explicit NvmeSmartInfo(Arguments&&... arguments)
      : drive_(std::forward<Arguments>(arguments)...) {}

  void Release() override { delete this; }
  int Execute() override {
    drive_.Clear();
    return drive_.Execute();
  }

  const char* GetSmartDataBuf() override { return drive_.text.c_str(); }
  int GetPOC() override { return static_cast<int>(Table().powerCycles); }
  unsigned long long GetTBW() override { return Table().bytesWritten; }
  int GetTBWStatus() override { return Table().endurance; }
  int GetHealthStatus() override { return Table().health; }
  unsigned short GetTemperatureCelsius() override {
    return static_cast<unsigned short>(Table().temperature);
  }
  int GetSmartTypeCount() override { return NVMeSmartHealthAttrSetter::TYPE_COUNT; }
  size_t GetSmartCount() override { return Table().rows.size(); }  // the maker's rows: text only
  const char* GetHeader(char column) override { return Table().GetHeader(column); }
  void GetSmartStr(char row, char column, char* text, unsigned char size) override {
    Table().GetSmartStr(row, column, text, size);
  }
  bool IsCheckSumValidate() override { return true; }
  bool IsSmartOfflineDataColEnabled() override { return true; }
  bool IsTempAbnormal() override { return Table().temperatureWarning; }
  bool IsHealthFair() override { return Table().healthFair; }
  bool IsHealthCritical() override { return Table().healthCritical; }
  bool IsReadOnlyMode() override { return Table().readOnly; }

 private:
  const NVMeSmartHealthAttrSetter& Table() const { return drive_.table; }

  Drive drive_;
};

// Takes NVMe commands, as a card in a reader does.
class NvmeDriveHealth : public NvmeHealth {
 public:
  NvmeDriveHealth(const wchar_t* module, Owned<INVMeXfer> transfer)
      : module_(module), transfer_(std::move(transfer)) {}

  int Execute();

 protected:
  void ReadLog(std::mutex& lock);  // held during each command

  const wchar_t* const module_;
  const Owned<INVMeXfer> transfer_;

 private:
  std::mutex lock_;
};

// A drive on the machine's own bus that takes NVMe commands, the maker's among them.
class NativeNvmeHealth : public NvmeDriveHealth {
 public:
  using NvmeDriveHealth::NvmeDriveHealth;
  int Execute();
};

// Served by the system's own NVMe driver. Where that doesn't answer, SCSI tells the temperature.
class SystemNvmeHealth : public NvmeHealth {
 public:
  SystemNvmeHealth(const wchar_t* module, Owned<ISNTXfer> transfer);

  int Execute();

 private:
  int _ExecuteImp();
  bool _ExecuteScsiLogSense();

  const wchar_t* const module_;
  const Owned<ISNTXfer> transfer_;
  SystemNvmeService service_;
};

// A portable drive behind a USB-NVMe bridge.
class BridgedNvmeHealth : public NvmeHealth {
 public:
  BridgedNvmeHealth(const wchar_t* module, Owned<IScsiXfer> transfer)
      : module_(module), transfer_(std::move(transfer)) {}

  int Execute();

 private:
  int _Execute();

  const wchar_t* const module_;
  const Owned<IScsiXfer> transfer_;
};

using ZORDevSmartNVMe = NvmeSmartInfo<NativeNvmeHealth>;
using ZORDevSmartSNTMac = NvmeSmartInfo<SystemNvmeHealth>;
using SILUDevSmartNVMe = NvmeSmartInfo<NvmeDriveHealth>;
using ZORUsbNVMeDevSmartSNTVU = NvmeSmartInfo<BridgedNvmeHealth>;
