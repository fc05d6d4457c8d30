// The way into the drivers, for user clients and the Thunderbolt drive.

#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "mac/io_return.h"
#include "mac/registry.h"

namespace mac::kernel {

class Connection;  // closed by its last copy
IOReturn Open(const io_service_t& service, std::uint32_t type,
              std::shared_ptr<Connection>& connection);
IOReturn Call(Connection&, std::uint32_t selector, const void* in, std::size_t inSize, void* out,
              std::size_t* outSize);
void* BusMemory(std::uint64_t address,
                std::size_t length);  // what an IODMACommand maps there; null: nothing

}  // namespace mac::kernel
