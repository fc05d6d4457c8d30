// Challenge and answer of an NVMe drive.

#pragma once

#include <utility>
#include <vector>

#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// Carry the challenge to the drive and put the answer in its place, 512 bytes. They stay zeros when
// the drive gives none; the challenge stays when it can't be sent.
//
// SCSI commands carry the first 512 bytes of a challenge, and refuse a shorter one unsent.
void AskForProof(ISNTXfer& transfer, std::vector<unsigned char>& payload);
void AskForProof(INVMeXfer& transfer, std::vector<unsigned char>& payload);

template <class Transfer>
class NvmeAuthentication : public ISILDevSSDAuth {
 public:
  NvmeAuthentication(const wchar_t* module, Owned<Transfer> transfer)
      : module_(module), transfer_(std::move(transfer)) {}

  void Release() override { delete this; }
  int Execute() override {
    return Frame(module_).Run([this] { AskForProof(*transfer_, payload_); });
  }
  const std::vector<unsigned char>& GetPayload() override { return payload_; }
  void SetPayload(const std::vector<unsigned char>& challenge) override { payload_ = challenge; }

 private:
  const wchar_t* const module_;
  const Owned<Transfer> transfer_;
  std::vector<unsigned char> payload_;
};

using ZORDevSSDAuthNVMe = NvmeAuthentication<ISNTXfer>;
using ZORDevSSDAuthNVMeIOCTL = NvmeAuthentication<INVMeXfer>;
using ZORUsbNVMeDevAuthSNT = NvmeAuthentication<ISNTXfer>;
using SILUDevSSDAuthNVMe = NvmeAuthentication<INVMeXfer>;
