// What the registry says of the computer itself.

#pragma once

#include <optional>
#include <string>

#include "mac/registry.h"

// The text of this property; none when the computer doesn't tell. Most are bytes that end in a NUL.
inline std::optional<std::string> PlatformText(const std::string& key) {
  const auto computer =
      mac::IOServiceGetMatchingService(mac::IOServiceMatching("IOPlatformExpertDevice"));
  const mac::Value value = mac::IORegistryEntryCreateCFProperty(computer, key);
  if (!value.exists()) return {};
  return value.asString().c_str();
}
