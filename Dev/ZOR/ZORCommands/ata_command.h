// The frame in which all ATA commands run: open the transfer, send one task file, judge the
// registers that the drive returns.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/ZOR/ZORCommon/errors.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// Base of the command classes. Failures are logged under the name of the command that ran, then
// thrown as `ZORCommandsLExcept`.
class ATACommandBase {
 public:
  static constexpr size_t kSector = 512;

  // Throws unless the drive has carried the command out: ABORTED, DEVICE_ERROR, BUSY, NOT_READY or
  // UNCORRECTABLE, with code 0.
  static void _CheckFisAndThrow(const AtaOutput_D2H& registers);

  // Some drives abort a read and deliver its data all the same. Returns when `error` says aborted
  // and `buffer` holds anything but zeros; else throws `error` again.
  static void _CheckAbortBitAndZeroBufferAndRethrow(const ZORCommandsLExcept& error,
                                                    const std::vector<uint8_t>& buffer);

 protected:
  explicit ATACommandBase(IAtaXfer* transfer) : transfer_(transfer) {}  // takes it over

  // One command each, on a transfer that is open no longer than that. They throw when the exchange
  // fails. What the drive thinks of the command stands in the registers that they return.
  AtaOutput_D2H SendNonData(const char* command, const AtaInput_H2D& in);
  AtaOutput_D2H SendDataIn(const char* command, const AtaInput_H2D& in, std::vector<uint8_t>& data);
  AtaOutput_D2H SendDataOut(const char* command, const AtaInput_H2D& in,
                            const std::vector<uint8_t>& data, unsigned timeout = kCommandTimeout);
  AtaOutput_D2H SendDmaIn(const char* command, const AtaInput_H2D& in, std::vector<uint8_t>& data);
  AtaOutput_D2H SendDmaOut(const char* command, const AtaInput_H2D& in,
                           const std::vector<uint8_t>& data);

  // A 28-bit task file; all registers that are not named are 0.
  static AtaInput_H2D TaskFile(uint8_t command, uint8_t features = 0, uint8_t count = 0);
  static AtaInput_H2D SmartTaskFile(uint8_t features, uint8_t count = 0, uint8_t lbaLow = 0);

  // The sector count for a buffer of whole sectors.
  static uint8_t Sectors(const std::vector<uint8_t>& data) {
    return static_cast<uint8_t>(data.size() / kSector);
  }

  // The same check for what counts as done only when the drive has said so, such as a new password:
  // a bridge that told nothing of the command is a DEVICE_ERROR, too.
  void CheckConfirmed(const AtaOutput_D2H& registers) const;

  // For reads that no drive answers with zeros alone: then they may have brought nothing, and the
  // drive must have confirmed them.
  void CheckDelivered(const AtaOutput_D2H& registers, const std::vector<uint8_t>& data) const;

  const Owned<IAtaXfer> transfer_;

 private:
  template <class Exchange>
  AtaOutput_D2H Send(const char* command, const wchar_t* failed, Exchange exchange);
};
