// New firmware for an NVMe drive.
//
// The image goes in pieces of the size that the drive asks for; then the drive is told to use it.
// The first failure ends the update, and the drive keeps its old firmware.

#pragma once

#include <utility>

#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

struct FirmwareImage {
  const unsigned char* data = nullptr;
  unsigned size = 0;
};

// Throws `NVMeCmdException` for a size without an image and for one that isn't whole dwords. Size 0
// is none: the drive is then told to use what it has, and judges that.
void RequireWhole(const wchar_t* module, const FirmwareImage& image);

// Three ways to a drive. They throw `NVMeCmdException`.
void UpdateByCommands(INVMeXfer& transfer, const FirmwareImage& image);
void UpdateBySystem(ISNTXfer& transfer, const FirmwareImage& image);
void UpdateCard(INVMeXfer& transfer, const FirmwareImage& image);  // in use at once

// What a refused command means to the update, by the kind of its exception. Of cards it always
// means the same.
int NvmeFirmwareResult(int kind);
inline int CardFirmwareResult(int) { return DEV_FAILED; }

template <class Transfer, void (*Update)(Transfer&, const FirmwareImage&), int (*ResultOf)(int)>
class NvmeFirmwareUpdate : public ISILDevFWUpdate {
 public:
  NvmeFirmwareUpdate(const wchar_t* module, Owned<Transfer> transfer)
      : module_(module), transfer_(std::move(transfer)) {}

  void Release() override { delete this; }

  // An image that isn't whole is refused before anything is sent.
  int Execute() override {
    return Frame(module_).Run(
        [this] {
          RequireWhole(module_, image_);
          Update(*transfer_, image_);
        },
        ResultOf);
  }
  void SetFWFileBuffer(const unsigned char* image) override { image_.data = image; }
  void SetFWFileSize(unsigned bytes) override { image_.size = bytes; }

 private:
  const wchar_t* const module_;
  const Owned<Transfer> transfer_;
  FirmwareImage image_;
};

using ZORDevFWUpdateNVMe = NvmeFirmwareUpdate<INVMeXfer, UpdateByCommands, NvmeFirmwareResult>;
using ZORDevFWUpdateInbox = NvmeFirmwareUpdate<ISNTXfer, UpdateBySystem, NvmeFirmwareResult>;
using SILUDevFWUpdateNVMe = NvmeFirmwareUpdate<INVMeXfer, UpdateCard, CardFirmwareResult>;
