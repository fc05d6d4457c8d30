// The way to the kernel drivers of portable drives: one SCSI command at a time.
//
// A command goes to the driver object whose registry entry id stands in the device path behind
// "entry_id:". Each call opens a connection of its own and closes it, so nothing is kept between
// commands and any thread may call. A call blocks until the command has ended or timed out.

#pragma once

#include <optional>

class MacDriverUtility {
 public:
  enum eResult : int {
    COMPLETED = 0,  // the drive answered; whether it agreed is in the status and the sense data
    FAILED = 1,     // also a command block of more than 16 bytes, which is not sent
    NOT_FOUND = 4,  // no such object, or it refused the connection
    NO_DEVICE = 7,
    NO_POWER = 8,
  };
  enum eDataDir : unsigned char { FROM_DRIVE = 0, TO_DRIVE = 1, NO_DATA = 2 };

  // Why a request failed, as a transfer's last system error: ENODEV when no drive could have
  // answered, else EIO. 0 for one that has completed.
  static int ErrorOf(int result);

  // `request` is a `_SCSI_COMMAND` (Driver/request.h); the driver writes its answer into it.
  static int SCSIDeviceIo(unsigned long long entryId, void* request);

  // Without a buffer there is no data phase, whatever `direction` says. Unless the result is 0,
  // sense and status stay as they were; so does the sense when the drive gave none.
  static int SendSCSIcmd(unsigned long long entryId, const unsigned char* cdb,
                         unsigned char cdbLength, unsigned char* buffer, unsigned long length,
                         unsigned char direction, unsigned timeoutSeconds, unsigned char* sense,
                         unsigned char senseLength, std::optional<unsigned char*> status);
};
