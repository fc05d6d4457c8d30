// Challenge and answer of an NVMe drive.

#pragma once

#include "Dev/ZOR/DeviceObjects/authentication.h"

// The answer has 512 bytes. They stay zeros when the drive gives none; the challenge stays when it
// can't be sent.
//
// SCSI commands carry the first 512 bytes of a challenge, and refuse a shorter one unsent.
void AskForProof(const wchar_t*, ISNTXfer& transfer, std::vector<unsigned char>& payload);
void AskForProof(const wchar_t*, INVMeXfer& transfer, std::vector<unsigned char>& payload);

using ZORDevSSDAuthNVMe = Authentication<ISNTXfer>;
using ZORDevSSDAuthNVMeIOCTL = Authentication<INVMeXfer>;
using ZORUsbNVMeDevAuthSNT = Authentication<ISNTXfer>;
using SILUDevSSDAuthNVMe = Authentication<INVMeXfer>;
