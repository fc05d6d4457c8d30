/*
 * Packs a command block, the buffer's address and the timeout into one request structure, passes
 * it to the kernel driver that the registry entry id names, and unpacks status and sense data from
 * the same structure. `SendSCSIcmd` packs and unpacks, `SCSIDeviceIo` connects and calls.
 */
#include "Dev/ZOR/ZORCommon/driver_channel.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "Dev/Foun/logger.h"
#include "Driver/request.h"
#include "mac/user_client.h"

namespace {

constexpr wchar_t kModule[] = L"MacDriverUtility";
constexpr unsigned char kLongestSense = 32;  // of what a caller gets

// Keeps a missing or unpowered drive apart from other failures, because `ErrorOf` makes ENODEV of
// those and EIO of FAILED.
int ResultOf(mac::IOReturn code) {
  switch (code) {
    case mac::kIOReturnSuccess:
      return MacDriverUtility::COMPLETED;
    case mac::kIOReturnNoDevice:
      return MacDriverUtility::NO_DEVICE;
    case mac::kIOReturnNoPower:
      return MacDriverUtility::NO_POWER;
    default:
      return MacDriverUtility::FAILED;
  }
}

_eDirection InRequest(unsigned char direction) {
  if (direction == MacDriverUtility::FROM_DRIVE) return kDataFromDevice;
  if (direction == MacDriverUtility::TO_DRIVE) return kDataToDevice;
  return kNoData;
}

}  // namespace

int MacDriverUtility::ErrorOf(int result) {
  if (result == COMPLETED) return 0;
  return result == FAILED ? EIO : ENODEV;
}

int MacDriverUtility::SCSIDeviceIo(unsigned long long entryId, void* request) {
  const auto driver = mac::IOServiceGetMatchingService(mac::IORegistryEntryIDMatching(entryId));
  mac::io_connect_t connection;
  if (!driver || mac::IOServiceOpen(driver, 0, connection) != mac::kIOReturnSuccess ||
      !connection) {
    TP_LOG(kModule, Failure, L"Failed to open device");
    return NOT_FOUND;
  }

  size_t answerSize = sizeof(_SCSI_COMMAND);
  const int result = ResultOf(mac::IOConnectCallMethod(
      connection, kSendRequest, request, sizeof(_SCSI_COMMAND), request, &answerSize));
  if (result != COMPLETED) TP_LOG(kModule, Failure, L"Send command fail with :" << result);
  return result;
}

int MacDriverUtility::SendSCSIcmd(unsigned long long entryId, const unsigned char* cdb,
                                  unsigned char cdbLength, unsigned char* buffer,
                                  unsigned long length, unsigned char direction,
                                  unsigned timeoutSeconds, unsigned char* sense,
                                  unsigned char senseLength, std::optional<unsigned char*> status) {
  // Zeroed, so that the sense data starts with 0 unless the driver writes some; the test after the
  // call relies on that.
  _SCSI_COMMAND request{};
  // Must come before the copy, which has no bound of its own.
  if (cdbLength > sizeof request.cdb) return FAILED;
  std::copy_n(cdb, cdbLength, request.cdb);
  request.cdbLength = cdbLength;
  request.timeoutInMs = timeoutSeconds * 1000;
  if (buffer != nullptr) {
    // Only the address travels in the request, so the buffer must stay valid until the call
    // returns.
    request.buffer = reinterpret_cast<uintptr_t>(buffer);
    request.length = length;
    request.direction = InRequest(direction);
  }

  if (const int result = SCSIDeviceIo(entryId, &request); result != COMPLETED) return result;

  // A caller with room for 18 bytes gets 18; one with room for 64 gets 32, and the rest of its
  // buffer keeps its content.
  if (request.sense[0] != 0 && sense != nullptr) {
    std::memcpy(sense, request.sense, std::min(senseLength, kLongestSense));
  }
  if (status) **status = request.status;
  return COMPLETED;
}
