// Proof that a drive is genuine: `ISILDevSSDAuth` for every family.
//
// What differs is how challenge and answer travel. That is an `AskForProof` for each transfer,
// which puts the answer in the challenge's place, and reports a failure as the body of a frame does
// (frame.h). `module` is the plug-in's word in the log. That of cards stands in cards.h.

#pragma once

#include <utility>
#include <vector>

#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// All answers have 512 bytes. They stay zeros when the drive gives none.
//
// A challenge that doesn't fill whole sectors is refused unsent.
int AskForProof(const wchar_t* module, IAtaXfer& transfer, std::vector<unsigned char>& payload);

// SCSI commands carry the first 512 bytes of a challenge, and refuse a shorter one unsent.
void AskForProof(const wchar_t*, ISNTXfer& transfer, std::vector<unsigned char>& payload);
void AskForProof(const wchar_t*, INVMeXfer& transfer, std::vector<unsigned char>& payload);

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

using ZORDevSSDAuthAta = Authentication<IAtaXfer>;
using ZORUsbAtaDevSSDAuth = Authentication<IAtaXfer>;
using ZORDevSSDAuthNVMe = Authentication<ISNTXfer>;
using ZORDevSSDAuthNVMeIOCTL = Authentication<INVMeXfer>;
using ZORUsbNVMeDevAuthSNT = Authentication<ISNTXfer>;
using SILUDevSSDAuthNVMe = Authentication<INVMeXfer>;
