// Challenge and answer of an ATA drive.

#pragma once

#include "Dev/ZOR/DeviceObjects/authentication.h"

// A challenge that doesn't fill whole sectors is refused unsent. The answer has 512 bytes; they
// stay zeros when the drive gives none.
int AskForProof(const wchar_t* module, IAtaXfer& transfer, std::vector<unsigned char>& payload);

using ZORDevSSDAuthAta = Authentication<IAtaXfer>;
using ZORUsbAtaDevSSDAuth = Authentication<IAtaXfer>;
