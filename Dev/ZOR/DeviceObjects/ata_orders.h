// Orders to internal SATA drives that consist of a command or two: standby, automatic collection of
// SMART data, vendor mode, registers of the controller.

#pragma once

#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/ZORCommands/ata_smart.h"
#include "Dev/ZOR/ZORCommands/ata_standby.h"
#include "Dev/ZOR/ZORCommands/ata_vendor_mode.h"

void CarryOut(ATAStandByImmediateDevice& command);
void CarryOut(ATASmartDisableOffLine& command);

// These two need the maker's keys. Where the installation's settings have none, they fail unsent.
void CarryOut(ATAVuEnableDevice& command);
void CarryOut(ATAVuDisableDevice& command);

// An order that has neither inputs nor results.
template <class Interface, class Command>
class AtaOrder : public Interface {
 public:
  AtaOrder(const wchar_t* module, Owned<IAtaXfer> transfer)
      : module_(module), command_(transfer.release()) {}

  void Release() override { delete this; }
  int Execute() override {
    return Frame(module_).Run([this] { CarryOut(command_); });
  }

 private:
  const wchar_t* const module_;
  Command command_;
};

using ZORDevSTDBImmAta = AtaOrder<ISILDevSTDBImm, ATAStandByImmediateDevice>;
using ZORDevSmartDisableOffLineAta = AtaOrder<ISILDevSmartDisableOffline, ATASmartDisableOffLine>;
using ZORDevVUEnableAta = AtaOrder<ISILDevVUEnable, ATAVuEnableDevice>;
using ZORDevVUDisableAta = AtaOrder<ISILDevVUDisable, ATAVuDisableDevice>;

class ZORDevSFRReadAta : public ISILDevSFRRead {
 public:
  ZORDevSFRReadAta(const wchar_t* module, Owned<IAtaXfer> transfer)
      : module_(module), command_(transfer.release()) {}

  void Release() override { delete this; }
  int Execute() override {
    return Frame(module_).Run([this] { command_.ReadSFRegister(value_); });
  }
  void SetTCMAddr(unsigned long long address) override { command_.SetTCMAddr(address); }
  unsigned long long GetBufAddr() override { return value_; }

 private:
  const wchar_t* const module_;
  ATADevSFRRead command_;
  unsigned long long value_ = 0;
};

class ZORDevSFRWriteAta : public ISILDevSFRWrite {
 public:
  ZORDevSFRWriteAta(const wchar_t* module, Owned<IAtaXfer> transfer)
      : module_(module), command_(transfer.release()) {}

  void Release() override { delete this; }
  int Execute() override {
    return Frame(module_).Run([this] { command_.WriteSFRegister(); });
  }
  void SetBufAddr(unsigned long long address, unsigned long long value) override {
    command_.SetBufAddr(address, value);
  }

 private:
  const wchar_t* const module_;
  ATADevSFRWrite command_;
};
