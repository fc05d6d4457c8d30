// The record in which every raw command for a portable drive travels to its kernel driver, and
// back.
//
// User space opens the driver's user client, calls kSendRequest once with one record as input and
// output, and closes. On any code but success the record stays as it was. A refusal by the drive is
// no failure of the call: it stands in `status` and `sense`.

#pragma once

#include <cstddef>
#include <cstdint>

enum _eDirection : std::uint8_t {
  kNoData = 0,
  kDataToDevice = 1,
  kDataFromDevice = 2,
};

// Zero the whole record first. Without data, direction, buffer and length stay 0.
struct _SCSI_COMMAND {
  std::uint8_t status;     // SCSI status; written by the driver
  std::uint8_t direction;  // _eDirection
  std::uint8_t reserved[6];
  std::uint64_t buffer;  // address in the calling task
  std::uint64_t length;  // of the buffer, in bytes
  std::uint8_t cdb[16];
  std::uint8_t cdbLength;     // the USB driver takes 6, 10, 12 and 16
  std::uint8_t sense[35];     // written by the driver; nothing to read while byte 0 is 0
  std::uint32_t timeoutInMs;  // the Thunderbolt driver has a limit of its own
};

// Programs and drivers are built apart: the layout is the contract, little-endian.
static_assert(sizeof(_SCSI_COMMAND) == 80);
static_assert(offsetof(_SCSI_COMMAND, status) == 0 && offsetof(_SCSI_COMMAND, direction) == 1);
static_assert(offsetof(_SCSI_COMMAND, buffer) == 8 && offsetof(_SCSI_COMMAND, length) == 16);
static_assert(offsetof(_SCSI_COMMAND, cdb) == 24 && offsetof(_SCSI_COMMAND, cdbLength) == 40);
static_assert(offsetof(_SCSI_COMMAND, sense) == 41 && offsetof(_SCSI_COMMAND, timeoutInMs) == 76);

// Selectors of the user clients.
enum : std::uint32_t {
  kSendRequest = 0,
  kCloseClient = 1,  // USB driver only
};

// Longer requests are refused as a bad argument.
constexpr std::uint64_t kLongestUsbRequest = 16 * 1024 * 1024;
constexpr std::uint64_t kLongestThunderboltRequest = 69632;
