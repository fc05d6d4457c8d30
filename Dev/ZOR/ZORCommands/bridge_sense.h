// What a USB bridge thought of the last command. Its transfers answer 1 also when it refused.

#pragma once

#include "Dev/ZOR/ZORCommon/results.h"
#include "Dev/ZOR/ZORCommon/scsi_sense.h"
#include "Dev/ZOR/ZORCommon/scsi_transfer.h"

inline int SenseKeyOf(const uint8_t* sense) {  // `IScsiXfer::kSenseLength` bytes
  const ParsedSense parsed = SCSICommandBase::_ParseSense(sense, IScsiXfer::kSenseLength);
  // A bridge may refuse a command by speaking of an earlier one that failed.
  const bool isOfAnotherCommand = sense[0] != 0 && parsed.responseCode == ParsedSense::UNKNOWN;
  return isOfAnotherCommand ? ParsedSense::NOT_READY : parsed.senseKey;
}

inline int SenseKeyOf(IScsiXfer& transfer) {
  return SenseKeyOf(static_cast<const uint8_t*>(transfer.GetSenseData()));
}

// The drive has not begun with the command, and will take it soon.
inline bool MayBeAskedAgain(int senseKey) {
  return senseKey == ParsedSense::NOT_READY || senseKey == ParsedSense::UNIT_ATTENTION;
}

inline bool BridgeRefused(IScsiXfer& transfer) {
  return SenseKeyOf(transfer) > ParsedSense::RECOVERED_ERROR;
}

// The transfer's own result, but 13 in place of 1 when the bridge refused.
inline int BridgeResult(IScsiXfer& transfer, int result) {
  if (result != SILC_OK) return result;
  return BridgeRefused(transfer) ? SILC_STATUS_NOT_GOOD : SILC_OK;
}
