// ATA task files and the transfer that carries them. Rules for all transfers: transfer.h.

#pragma once

#include <cstdint>
#include <string>

#include "Dev/ZOR/ZORCommon/drive_turn.h"

// The task file sent to the device. Senders fill what they need.
struct AtaInput_H2D {
  enum Size : uint8_t { SHORT_COMMAND = 1, EXTENDED_COMMAND = 2 };  // 28-bit, 48-bit

  uint8_t size = 0;  // only an extended command sends the `Ext` registers
  uint8_t features = 0;
  uint8_t count = 0;
  uint8_t lbaLow = 0;
  uint8_t lbaMid = 0;
  uint8_t lbaHigh = 0;
  uint8_t featuresExt = 0;
  uint8_t countExt = 0;
  uint8_t lbaLowExt = 0;
  uint8_t lbaMidExt = 0;
  uint8_t lbaHighExt = 0;
  uint8_t device = 0;
  uint8_t command = 0;
};
static_assert(sizeof(AtaInput_H2D) == 13);

// The task file that the device returns. Callers zero it; the `Ext` registers stay 0 when the
// answer has none.
struct AtaOutput_D2H {
  enum Error : uint8_t { ABRT = 0x04, UNC = 0x40 };
  enum Status : uint8_t { ERR = 0x01, DRDY = 0x40, BSY = 0x80 };

  uint8_t count = 0;
  uint8_t lbaLow = 0;
  uint8_t lbaMid = 0;
  uint8_t lbaHigh = 0;
  uint8_t countExt = 0;
  uint8_t lbaLowExt = 0;
  uint8_t lbaMidExt = 0;
  uint8_t lbaHighExt = 0;
  uint8_t error = 0;
  uint8_t device = 0;
  uint8_t status = 0;
};
static_assert(sizeof(AtaOutput_D2H) == 11);

class IAtaXfer {
 public:
  virtual ~IAtaXfer() = default;
  virtual void Release() = 0;
  virtual int Open() = 0;
  virtual int Close() = 0;
  virtual IAtaXfer* Clone() = 0;  // a closed transfer to the same device
  virtual int Non_Data(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned timeout) = 0;
  virtual int PIO_DataOut(AtaOutput_D2H& out, const AtaInput_H2D& in, const unsigned char* data,
                          unsigned long length, unsigned timeout) = 0;
  virtual int PIO_DataIn(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned char* data,
                         unsigned long length, unsigned timeout) = 0;
  virtual int DMA_DataOut(AtaOutput_D2H& out, const AtaInput_H2D& in, const unsigned char* data,
                          unsigned long length, unsigned timeout) = 0;
  virtual int DMA_DataIn(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned char* data,
                         unsigned long length, unsigned timeout) = 0;
  virtual std::string GetDevPath() = 0;
  virtual IDriveTurn* TakeTurn() = 0;  // keeps others away (drive_turn.h)

  // Why the last command failed; 0 in a clone. ENODEV: no drive is there to answer, or it has no
  // power. EAGAIN: it was busy, or had other news, and may be asked again. ENODATA, of a command
  // that did not fail: the bridge's answer lacks the drive's registers, so `out` is made up.
  int32_t lastError = 0;
};
