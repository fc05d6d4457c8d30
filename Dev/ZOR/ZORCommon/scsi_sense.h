// Why a SCSI command was refused.

#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// All zero when the sense data is not of a known format.
struct ParsedSense {
  enum Format : int32_t { UNKNOWN = 0, FIXED = 0x70, DESCRIPTOR = 0x72 };
  enum Key : int32_t {
    NO_SENSE = 0,
    RECOVERED_ERROR = 1,
    NOT_READY = 2,
    MEDIUM_ERROR = 3,
    ILLEGAL_REQUEST = 5,
    UNIT_ATTENTION = 6,
    DATA_PROTECT = 7
  };

  int32_t responseCode = UNKNOWN;
  int32_t senseKey = NO_SENSE;
  uint8_t asc = 0;
  uint8_t ascq = 0;
  std::vector<uint8_t> descriptors;  // descriptor format only
};

// What all SCSI commands share.
class SCSICommandBase {
 public:
  static ParsedSense _ParseSense(const uint8_t* sense, size_t length);
};
