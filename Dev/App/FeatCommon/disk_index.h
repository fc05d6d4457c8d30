// The index of the drive that a command is for, from its JSON text.
//
// Numbers of messages are cut to the size of their member, and missing ones are 0. For an index
// that would mean another drive, or the first one: whatever changes a drive takes only what fits.

#pragma once

#include <json/json.h>

#include <cstdint>
#include <optional>
#include <stdexcept>

// 0 to 254; none for anything else.
inline std::optional<uint8_t> DiskIndexIn(const Json::Value& message, const char* key) {
  constexpr unsigned kLast = 254;
  const Json::Value& index = message[key];
  if (!index.isUInt() || index.asUInt() > kLast) return {};
  return static_cast<uint8_t>(index.asUInt());
}

// For messages that change a drive: one that names none can't be parsed.
inline void RequireDiskIndex(const Json::Value& message, const char* key) {
  if (!DiskIndexIn(message, key)) throw std::invalid_argument("no drive is named");
}
