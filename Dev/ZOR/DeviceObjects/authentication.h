// Proof that a drive is genuine: `ISILDevSSDAuth` for every family.
//
// What differs is how challenge and answer travel. A family writes that as `AskForProof` for its
// transfer, which puts the answer in the challenge's place, and reports a failure as the body of a
// frame does (frame.h). `module` is the plug-in's word in the log.

#pragma once

#include <utility>
#include <vector>

#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

template <class Transfer>
class Authentication : public ISILDevSSDAuth {
 public:
  Authentication(const wchar_t* module, Owned<Transfer> transfer)
      : module_(module), transfer_(std::move(transfer)) {}

  void Release() override { delete this; }
  int Execute() override {
    return Frame(module_).Run([this] { return AskForProof(module_, *transfer_, payload_); });
  }
  const std::vector<unsigned char>& GetPayload() override { return payload_; }
  void SetPayload(const std::vector<unsigned char>& challenge) override { payload_ = challenge; }

 private:
  const wchar_t* const module_;
  const Owned<Transfer> transfer_;
  std::vector<unsigned char> payload_;
};
