// The disk of a device in the registry.

#pragma once

#include <cstdint>
#include <optional>

#include "mac/registry.h"

// The number of the disk at or below the device: 4 for "disk4". It may come some time after the
// device, and is waited for up to 15 s. None: there is none, or the device has left meanwhile.
std::optional<int64_t> AwaitBsdUnit(const mac::io_service_t& device);
