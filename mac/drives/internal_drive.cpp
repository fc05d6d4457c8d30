// Raw commands to internal drives. macOS has no such way; a Mac whose key `rawInternal` is false
// behaves as it does.

#include "mac/internal_drive.h"

#include "mac/drives/drive.h"

namespace mac {
namespace {

template <class Command>
IOReturn Send(IOReturn (*send)(const std::string&, Command&, void*, std::uint64_t, int,
                               std::uint32_t),
              std::uint64_t service, Command& command, void* data, std::uint64_t length,
              int direction, std::uint32_t seconds) {
  if (!machine::Setting("rawInternal").asBool()) return kIOReturnUnsupported;
  const std::string drive = disks::DriveOf(service);
  if (drive.empty()) return kIOReturnNoDevice;
  return send(drive, command, data, length, direction, seconds);
}

}  // namespace

IOReturn SendAtaCommand(std::uint64_t service, AtaCommand& command, void* data,
                        std::uint64_t length, int direction, std::uint32_t seconds) {
  return Send(drives::Ata, service, command, data, length, direction, seconds);
}

IOReturn SendNvmeCommand(std::uint64_t service, NvmeCommand& command, void* data,
                         std::uint64_t length, int direction, std::uint32_t seconds) {
  return Send(drives::Nvme, service, command, data, length, direction, seconds);
}

}  // namespace mac
