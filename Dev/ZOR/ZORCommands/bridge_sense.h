// What a USB bridge thought of the last command. Its transfers answer 1 also when it refused.

#pragma once

#include "Dev/ZOR/ZORCommon/scsi_sense.h"
#include "Dev/ZOR/ZORCommon/scsi_transfer.h"

inline int SenseKeyOf(IScsiXfer& transfer) {
  return SCSICommandBase::_ParseSense(static_cast<const uint8_t*>(transfer.GetSenseData()),
                                      IScsiXfer::kSenseLength)
      .senseKey;
}
