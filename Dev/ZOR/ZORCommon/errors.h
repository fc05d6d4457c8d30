// What the drive command classes and the transfers throw.
//
// None of them derives from std::exception: a handler for that doesn't see them. The device-family
// plug-ins catch them by type and turn them into results; nothing lets them out of an interface
// operation that answers with a code.

#pragma once

#include <cerrno>
#include <cstdint>
#include <string>

#include "Dev/Foun/export.h"
#include "Dev/ZOR/ZORCommon/results.h"

// A drive command failed. `code` is the transfer's last system error, or 0.
class EXPORTED ZORCommandsLExcept {
 public:
  ZORCommandsLExcept(eSILC_Err kind, uint32_t code, const char* message)
      : kind(kind), message(message ? message : ""), code(code) {}

  eSILC_Err kind;
  std::string message;
  uint32_t code;
};

// An NVMe command failed, or a SCSI command that a bridge or the system translates to NVMe.
class EXPORTED NVMeCmdException {
 public:
  enum eError : int32_t {
    OTHER = -1,
    STATUS_NOT_GOOD = 1,
    OPEN_FAILED = 2,
    REQUEST_FAILED = 3,
    UNEXPECTED_DATA = 4,
    TRANSFER_FAILED = 5,  // also an authentication payload of the wrong size
    STD_EXCEPTION = 6,
  };

  // `value` is the transfer's last system error, or 0.
  NVMeCmdException(eError kind, uint32_t value, const char* message)
      : kind(kind), systemError(errno), message(message ? message : ""), value(value) {}

  eError kind;
  int32_t systemError;  // errno when the exception was made
  std::string message;
  uint32_t value;
};

// An ATA pass-through command failed. Never leaves its transfer.
class EXPORTED SPTException {
 public:
  enum eError : int32_t { OPEN_FAILED = 2, REQUEST_FAILED = 3, STATUS_NOT_OK = 4 };

  SPTException(eError kind, const char* message)
      : kind(kind), systemError(errno), message(message ? message : "") {}

  eError kind;
  int32_t systemError;  // errno when the exception was made
  std::string message;
};
