// What the devices of this Mac can reach.

#pragma once

#include <cstddef>
#include <cstdint>

namespace mac::kernel {

// The memory that an IODMACommand maps at this bus address; null: not all of it is mapped.
void* BusMemory(std::uint64_t address, std::size_t length);

}  // namespace mac::kernel
