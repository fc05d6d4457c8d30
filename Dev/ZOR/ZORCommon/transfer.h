// Transfers carry commands to a drive. This is the way in for everything that sends one.
//
// Who owns a transfer. A transfer belongs to whoever received it from a factory or from `Clone`.
// A command, identify or SMART object takes over the transfer that it is given: it releases it
// once, when it is destroyed, and nobody else does. Whoever hands a transfer over forgets it, or
// hands over a clone and keeps the original. The one exception is `SNTSecurityProtocolIn`, which
// only borrows its transfer.
//
// What a result means. 1 says that the exchange with the drive took place, not that the drive
// agreed: the sender looks at the returned registers, the completion or the sense data, and reports
// a refusal as a failure. Every other value is one of `eSILC_Err`; output records are then as the
// caller left them, and buffers hold nothing of worth.
//
// The order of the virtual operations is part of the contract with separately built plug-ins. One
// thread at a time uses a transfer. Time-outs are whole seconds.

#pragma once

#include "Dev/Foun/release.h"
#include "Dev/ZOR/ZORCommon/ata_transfer.h"
#include "Dev/ZOR/ZORCommon/nvme_transfer.h"
#include "Dev/ZOR/ZORCommon/raw_disk_transfer.h"
#include "Dev/ZOR/ZORCommon/results.h"
#include "Dev/ZOR/ZORCommon/scsi_transfer.h"
#include "Dev/ZOR/ZORCommon/snt_transfer.h"

// What a command gets that needs no longer one.
inline constexpr unsigned kCommandTimeout = 15;

// What the command gets with which a drive writes its firmware to flash, or empties itself: to give
// up earlier resets a USB drive in the middle of it.
inline constexpr unsigned kSlowTimeout = 180;

// Closes a transfer at the end of the scope.
template <class Transfer>
struct CloseAtEnd {
  Transfer& transfer;
  ~CloseAtEnd() { transfer.Close(); }
};
