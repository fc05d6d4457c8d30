// Challenge and answer of an ATA drive.

#pragma once

#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class ZORDevSSDAuthAta : public ISILDevSSDAuth {
 public:
  ZORDevSSDAuthAta(const wchar_t* module, Owned<IAtaXfer> transfer)
      : module_(module), transfer_(std::move(transfer)) {}

  void Release() override { delete this; }

  // A challenge that doesn't fill whole sectors is refused unsent.
  int Execute() override;

  const std::vector<unsigned char>& GetPayload() override { return payload_; }
  void SetPayload(const std::vector<unsigned char>& challenge) override { payload_ = challenge; }

 private:
  int _ExecuteImp();

  const wchar_t* const module_;
  const Owned<IAtaXfer> transfer_;
  std::vector<unsigned char> payload_;
};

using ZORUsbAtaDevSSDAuth = ZORDevSSDAuthAta;
