// Connections to the two portable-drive drivers. Callers pass one record as input and output; on
// any code but 0 it stays as it was. A call blocks until the command has ended.

#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "mac/registry.h"

namespace mac {

class io_connect_t {  // its last copy closes the connection
 public:
  explicit operator bool() const { return state_ != nullptr; }

 private:
  friend struct ConnectAccess;  // the layer's own way in
  std::shared_ptr<void> state_;
};
IOReturn IOServiceOpen(const io_service_t&, std::uint32_t type, io_connect_t& connection);
IOReturn IOConnectCallMethod(const io_connect_t&, std::uint32_t selector, const void* input,
                             std::size_t inputSize, void* output, std::size_t* outputSize);

}  // namespace mac
