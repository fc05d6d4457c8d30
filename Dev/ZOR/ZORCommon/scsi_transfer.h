// The transfer that carries SCSI command blocks. Rules for all transfers: transfer.h.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommon/drive_turn.h"

class IScsiXfer {
 public:
  static constexpr unsigned kSenseLength = 32;

  virtual ~IScsiXfer() = default;
  virtual IScsiXfer* Clone() = 0;  // a closed transfer to the same device, its sense data zeroed
  virtual void Release() = 0;
  virtual std::string GetDevPath() = 0;
  virtual const void* GetSenseData() = 0;  // `kSenseLength` bytes, valid until the next command
  virtual int Open() = 0;
  virtual int Close() = 0;

  // The size of `data` is the length of the transfer; it never changes.
  virtual int NonData(unsigned char* cdb, unsigned long cdbLength, unsigned timeout) = 0;
  virtual int DataIn(unsigned char* cdb, unsigned long cdbLength, std::vector<unsigned char>& data,
                     unsigned timeout) = 0;
  virtual int DataOut(unsigned char* cdb, unsigned long cdbLength,
                      const std::vector<unsigned char>& data, unsigned timeout) = 0;

  virtual IDriveTurn* TakeTurn() = 0;  // keeps others away (drive_turn.h)

  // Why the driver failed the last request, 0 if it didn't: ENODEV when no drive is there to
  // answer, or it has no power. 0 in a clone.
  int32_t lastError = 0;
};
