// Firmware for NVMe drives: the image goes piece by piece, then the drive is told to use it.

#pragma once

#include <cstdint>

#include "Dev/ZOR/ZORCommon/nvme_commands.h"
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

// Puts the downloaded image into a slot. Drives differ in when they use it, and in what they answer
// when they agree.
class NVMeFwActivation {
 public:
  // Throws `NVMeCmdException`, also when the drive agrees otherwise than its kind does.
  void ActivateFW(uint32_t slot);

 protected:
  struct Kind {
    nvme::FirmwareUse use;
    uint32_t agreedType, agreedCode;  // status of the completion
    bool tellsResults;                // whether the exception tells the transfer's results apart
  };

  NVMeFwActivation(INVMeXfer* transfer, const Kind& kind) : transfer_(transfer), kind_(kind) {}

 private:
  const Owned<INVMeXfer> transfer_;
  const Kind kind_;
};

// All three take their transfer over.
class NVMeFwActivate : public NVMeFwActivation {  // drives below NVMe 1.3: "needs a reset"
 public:
  explicit NVMeFwActivate(INVMeXfer* transfer)
      : NVMeFwActivation(transfer, {nvme::AFTER_RESET, 1, 0x0B, true}) {}
};
class NVMeFwActivateTarnel : public NVMeFwActivation {  // drives from NVMe 1.3 on
 public:
  explicit NVMeFwActivateTarnel(INVMeXfer* transfer)
      : NVMeFwActivation(transfer, {nvme::AFTER_RESET, 0, 0, true}) {}
};
class NVMeFwActivateSDXC : public NVMeFwActivation {  // cards
 public:
  explicit NVMeFwActivateSDXC(INVMeXfer* transfer)
      : NVMeFwActivation(transfer, {nvme::AT_ONCE, 0, 0, false}) {}
};
