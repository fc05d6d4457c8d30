// The transfer of drives that take no ATA pass-through. It sends nothing and leaves registers and
// buffers as they are.

#pragma once

#include <string>

#include "Dev/ZOR/ZORCommon/ata_transfer.h"
#include "Dev/ZOR/ZORCommon/results.h"

class MacAPT : public IAtaXfer {
 public:
  explicit MacAPT(const char* devicePath) : path_(devicePath ? devicePath : "") {}

  void Release() override { delete this; }
  int Open() override { return SILC_OK; }
  int Close() override { return SILC_OK; }
  IAtaXfer* Clone() override { return new MacAPT(path_.c_str()); }
  std::string GetDevPath() override { return path_; }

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
