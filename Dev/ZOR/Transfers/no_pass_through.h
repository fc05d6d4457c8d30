// The transfers of drives that take no commands from this side. They send nothing, and leave
// registers, completions and buffers as they are.

#pragma once

#include <string>

#include "Dev/ZOR/Transfers/drive_turns.h"
#include "Dev/ZOR/ZORCommon/ata_transfer.h"
#include "Dev/ZOR/ZORCommon/nvme_controller.h"
#include "Dev/ZOR/ZORCommon/nvme_transfer.h"
#include "Dev/ZOR/ZORCommon/results.h"

class MacAPT : public IAtaXfer {
 public:
  explicit MacAPT(const char* devicePath) : path_(devicePath ? devicePath : "") {}

  void Release() override { delete this; }
  int Open() override { return SILC_OK; }
  int Close() override { return SILC_OK; }
  IAtaXfer* Clone() override { return new MacAPT(path_.c_str()); }
  std::string GetDevPath() override { return path_; }
  IDriveTurn* TakeTurn() override { return TakeTurnAt(path_); }

  int Non_Data(AtaOutput_D2H&, const AtaInput_H2D&, unsigned) override { return SILC_OK; }
  int PIO_DataOut(AtaOutput_D2H&, const AtaInput_H2D&, const unsigned char*, unsigned long,
                  unsigned) override {
    return SILC_OK;
  }
  int PIO_DataIn(AtaOutput_D2H&, const AtaInput_H2D&, unsigned char*, unsigned long,
                 unsigned) override {
    return SILC_OK;
  }
  int DMA_DataOut(AtaOutput_D2H&, const AtaInput_H2D&, const unsigned char*, unsigned long,
                  unsigned) override {
    return SILC_OK;
  }
  int DMA_DataIn(AtaOutput_D2H&, const AtaInput_H2D&, unsigned char*, unsigned long,
                 unsigned) override {
    return SILC_OK;
  }

 private:
  std::string path_;
};

// 1, but 3 for a data operation without data.
class MacNVMeXfer : public INVMeXfer {
 public:
  explicit MacNVMeXfer(DEVICE_BDF controller) : controller_(std::move(controller)) {}

  void Release() override { delete this; }
  INVMeXfer* Clone() override { return new MacNVMeXfer(controller_); }
  bool IsThirdPartyVUCSupport() override { return false; }
  IDriveTurn* TakeTurn() override {
    return TakeTurnAt({controller_.controlPath.begin(), controller_.controlPath.end()});
  }

  int SendAdminCmd_NonData(NVMeCQE*, const NVMeSQE*, unsigned) override { return SILC_OK; }
  int SendAdminCmd_DataOut(NVMeCQE*, const NVMeSQE*, unsigned char* data, unsigned length,
                           unsigned) override {
    return Answer(data, length);
  }
  int SendAdminCmd_DataIn(NVMeCQE*, const NVMeSQE*, unsigned char* data, unsigned length,
                          unsigned) override {
    return Answer(data, length);
  }
  int SendNVMCmd_NonData(NVMeCQE*, const NVMeSQE*, unsigned) override { return SILC_OK; }
  int SendNVMCmd_DataOut(NVMeCQE*, const NVMeSQE*, unsigned char* data, unsigned length,
                         unsigned) override {
    return Answer(data, length);
  }
  int SendNVMCmd_DataIn(NVMeCQE*, const NVMeSQE*, unsigned char* data, unsigned length,
                        unsigned) override {
    return Answer(data, length);
  }

 private:
  static int Answer(const unsigned char* data, unsigned length) {
    return data != nullptr && length != 0 ? SILC_OK : SILC_NOT_SENT;
  }

  DEVICE_BDF controller_;
};
