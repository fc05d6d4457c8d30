// The face of connections: entries in, the runtime's connections behind.

#include "mac/user_client.h"

#include "mac/kernel/runtime.h"

namespace mac {

struct ConnectAccess {
  static std::shared_ptr<kernel::Connection> Get(const io_connect_t& connection) {
    return std::static_pointer_cast<kernel::Connection>(connection.state_);
  }
  static void Set(io_connect_t& connection, std::shared_ptr<kernel::Connection> state) {
    connection.state_ = std::move(state);
  }
};

IOReturn IOServiceOpen(const io_service_t& service, std::uint32_t type, io_connect_t& connection) {
  if (!service) return kIOReturnNoDevice;
  std::shared_ptr<kernel::Connection> opened;
  IOReturn code = kernel::Open(service, type, opened);
  if (code == kIOReturnSuccess) ConnectAccess::Set(connection, std::move(opened));
  return code;
}

IOReturn IOConnectCallMethod(const io_connect_t& connection, std::uint32_t selector,
                             const void* input, std::size_t inputSize, void* output,
                             std::size_t* outputSize) {
  auto held = ConnectAccess::Get(connection);
  if (!held) return kIOReturnBadArgument;
  return kernel::Call(*held, selector, input, inputSize, output, outputSize);
}

}  // namespace mac
