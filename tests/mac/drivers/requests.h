// Requests to the two drivers, as the storage layer sends them.

#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

#include "Driver/request.h"
#include "mac/user_client.h"
#include "tests/support/machine.h"

// The record keeps the bare address of `data`, so the vector must outlive the call and must not be
// resized before it. With kNoData the function returns early, and direction, buffer and length
// keep their zeros.
inline _SCSI_COMMAND Request(const Bytes& cdb, _eDirection direction, Bytes& data) {
  _SCSI_COMMAND request{};
  std::copy(cdb.begin(), cdb.end(), request.cdb);
  request.cdbLength = static_cast<std::uint8_t>(cdb.size());
  request.timeoutInMs = 10000;
  if (direction == kNoData) return request;
  request.direction = direction;
  request.buffer = reinterpret_cast<std::uint64_t>(data.data());
  request.length = data.size();
  return request;
}
inline _SCSI_COMMAND Request(const Bytes& cdb) {
  // It dies with this function, which does no harm: kNoData returns before its address is taken.
  Bytes none;
  return Request(cdb, kNoData, none);
}

inline mac::IOReturn Open(const char* driver, mac::io_connect_t& connection) {
  return mac::IOServiceOpen(mac::IOServiceGetMatchingService(mac::IOServiceMatching(driver)), 0,
                            connection);
}
// The same record is input and output, so status and sense replace what the caller passed in.
inline mac::IOReturn Call(const mac::io_connect_t& connection, _SCSI_COMMAND& request) {
  std::size_t size = sizeof request;
  return mac::IOConnectCallMethod(connection, kSendRequest, &request, sizeof request, &request,
                                  &size);
}
// Opens a connection for this one request. If that fails, its code is returned and the record
// stays as it was.
inline mac::IOReturn Send(const char* driver, _SCSI_COMMAND& request) {
  mac::io_connect_t connection;
  if (mac::IOReturn code = Open(driver, connection)) return code;
  return Call(connection, request);
}

// "5/24h" and the like.
inline std::string Sense(const _SCSI_COMMAND& request) {
  char text[32];
  // Fixed-format sense has the key in the low half of byte 2 and the two additional codes in bytes
  // 12 and 13. Status 2 with 0x05, 0x24 and 0 becomes "02: 5/24/00".
  std::snprintf(text, sizeof text, "%02X: %X/%02X/%02X", request.status, request.sense[2] & 0xF,
                request.sense[12], request.sense[13]);
  return text;
}
