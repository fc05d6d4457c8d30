// Firmware for NVMe drives that take it piece by piece and use it without a reset.

#pragma once

#include <cstdint>

#include "Dev/ZOR/ZORCommon/transfer.h"

class NVMeFwDownload {
 public:
  explicit NVMeFwDownload(INVMeXfer* transfer) : transfer_(transfer) {}  // takes it over

  // Sends one piece of an image. Size and offset are bytes, multiples of 4, and the size isn't 0.
  // Throws `NVMeCmdException`.
  void DownloadFWImg(uint32_t size, uint32_t offset, const uint8_t* data);

 private:
  Owned<INVMeXfer> transfer_;
};

class NVMeFwActivateSDXC {
 public:
  explicit NVMeFwActivateSDXC(INVMeXfer* transfer) : transfer_(transfer) {}  // takes it over

  // Puts the downloaded image into the slot and into use. Throws `NVMeCmdException`, also when the
  // drive asks for a reset.
  void ActivateFW(uint32_t slot);

 private:
  Owned<INVMeXfer> transfer_;
};
