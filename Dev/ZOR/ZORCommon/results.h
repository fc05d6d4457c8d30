// Result codes of the storage layer. Callers treat every value but 1 as failure.

#pragma once

#include <cstdint>

// Answers of the manager and of its lists.
enum eZOR_Err : int32_t {
  ZOR_OK = 1,
  ZOR_FAILED = 2,  // no plug-in answered, nothing could scan, a module stayed loaded
  ZOR_OUT_OF_RANGE = 4,
};

// Answers of transfers, transfer factories and scanners; `ZORCommandsLExcept` carries them as kind.
enum eSILC_Err : int32_t {
  SILC_OK = 1,
  SILC_FAILED = 2,               // not carried out
  SILC_NOT_SENT = 3,             // not supported, not reachable, or not sent
  SILC_STD_EXCEPTION = 4,        // a standard exception was caught
  SILC_SCSI_REQUEST_FAILED = 6,  // the driver refused the request
  SILC_OPEN_FAILED = 7,
  SILC_WRONG_PASS_THROUGH = 8,  // the factory doesn't serve this index's pass-through kind
  SILC_BAD_DETAIL = 9,          // the index's detail text can't be read
  SILC_ABORTED = 10,            // the device aborted the command
  SILC_DEVICE_ERROR = 11,
  SILC_BUSY = 12,
  SILC_STATUS_NOT_GOOD = 13,  // the SCSI status is not GOOD: there is sense data
  SILC_NOT_READY = 14,
  SILC_UNCORRECTABLE = 15,
  SILC_NVME_FAILED = 16,
};
