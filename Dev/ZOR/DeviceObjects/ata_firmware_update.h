// New firmware for an ATA drive.

#pragma once

#include "Dev/ZOR/ZORCommands/ata_firmware.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"

// The drive uses the new firmware right after the last block.
class ZORDevFWUpdateAta : public ISILDevFWUpdate {
 public:
  ZORDevFWUpdateAta(const wchar_t* module, Owned<IAtaXfer> transfer)
      : module_(module), command_(transfer.release()) {}

  void Release() override { delete this; }

  // An image that isn't whole is refused before anything is sent: empty, no multiple of 512 bytes,
  // or more than 65,536 blocks.
  int Execute() override;

  void SetFWFileBuffer(const unsigned char* image) override { image_ = image; }
  void SetFWFileSize(unsigned bytes) override { size_ = bytes; }

 private:
  int _ExecuteImp();

  const wchar_t* const module_;
  const unsigned char* image_ = nullptr;
  unsigned size_ = 0;
  ATAFwUpdateDevice command_;
};
