// The transfer of NVMe drives that take no native commands from this side. It sends nothing and
// leaves completions and buffers as they are.

#pragma once

#include "Dev/ZOR/ZORCommon/nvme_controller.h"
#include "Dev/ZOR/ZORCommon/nvme_transfer.h"
#include "Dev/ZOR/ZORCommon/results.h"

// 1, but 3 for a data operation without data.
class MacNVMeXfer : public INVMeXfer {
 public:
  explicit MacNVMeXfer(DEVICE_BDF controller) : controller_(std::move(controller)) {}

  void Release() override { delete this; }
  INVMeXfer* Clone() override { return new MacNVMeXfer(controller_); }
  bool IsThirdPartyVUCSupport() override { return false; }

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
