// The system drivers' plug-ins for internal drives: a few commands behind an interface.
#include "mac/smart.h"

#include <cstring>

#include "mac/disks/arrivals.h"
#include "mac/drives/drive.h"
#include "mac/registry/lookup.h"

namespace mac {

// Fills in the private service_ of an interface. Commands find the drive from that id each time
// they are sent.
struct SmartAccess {
  template <class Interface>
  static Interface Of(std::uint64_t service) {
    Interface interface;
    interface.service_ = service;
    return interface;
  }
};

namespace {

constexpr std::uint32_t kSeconds = 30;

// Narrows the outcome to three codes: a missing device is passed on, success needs a command that
// was both sent and accepted, and the rest becomes kIOReturnError.
IOReturn Code(IOReturn sent, bool refused) {
  if (sent == kIOReturnNoDevice) return sent;
  return sent == kIOReturnSuccess && !refused ? kIOReturnSuccess : kIOReturnError;
}

// Transfers one sector, so the buffer must have room for 512 bytes.
IOReturn AtaRead(std::uint64_t service, std::uint8_t opcode, std::uint16_t features, void* buffer) {
  AtaCommand command;
  command.command = opcode;
  command.features = features;
  command.count = 1;
  if (opcode == 0xB0) command.lba = 0xC24F00;  // without this key the drive refuses SMART
  IOReturn sent = drives::Ata(disks::DriveOf(service), command, buffer, 512, 2, kSeconds);
  // Bit 0 of the ATA status is the error bit: 0x50 is accepted, 0x51 refused, even if sending
  // succeeded.
  return Code(sent, command.status & 0x01);
}

IOReturn NvmeRead(std::uint64_t service, std::uint8_t opcode, std::uint32_t space,
                  std::uint32_t dword10, void* buffer, std::uint64_t length) {
  NvmeCommand command;
  // The opcode is byte 0 of the submission entry, the namespace starts at byte 4, and dword 10 at
  // byte 10 * 4 = 40.
  command.submission[0] = opcode;
  std::memcpy(&command.submission[4], &space, 4);
  std::memcpy(&command.submission[40], &dword10, 4);
  IOReturn sent = drives::Nvme(disks::DriveOf(service), command, buffer, length, 2, kSeconds);
  std::uint16_t status = 0;
  std::memcpy(&status, &command.completion[14], 2);
  // The lowest bit is the phase tag and says nothing about success. A field of 0x0001 becomes 0,
  // accepted; 0x0004 becomes 2, refused.
  return Code(sent, status >> 1);
}

// Which type opens which service, and the interface that it has.
struct PlugIn {
  const char *className, *type, *interface;
};
constexpr PlugIn kPlugIns[] = {
    {"IOAHCIBlockStorageDevice", kIOATASMARTUserClientTypeID, kIOATASMARTInterfaceID},
    {"IONVMeBlockStorageDevice", kIONVMeSMARTUserClientTypeID, kIONVMeSMARTInterfaceID},
};

// Needs the exact class name; a class derived from one in the table would get no plug-in.
const PlugIn* PlugInOf(const registry::Found& service) {
  for (const PlugIn& plugIn : kPlugIns) {
    if (service.ClassName() == plugIn.className) return &plugIn;
  }
  return nullptr;
}

// The service is looked up again because it may have terminated since the plug-in was made. The
// interface is assigned only on success.
template <class Interface>
IOReturn Query(std::uint64_t service, const std::string& id, const char* expected,
               Interface& interface) {
  if (service == 0) return kIOReturnNoDevice;
  const registry::Found entry(service);
  if (!entry.Live()) return kIOReturnNoDevice;
  if (IOReturn code = machine::FaultCode("smart.query", {disks::DriveOf(service)})) return code;
  const PlugIn* plugIn = PlugInOf(entry);
  // The id must fit both the type of the caller's variable and the service's driver. Asking an
  // AHCI device for the NVMe interface passes the first comparison and fails the second.
  if (!plugIn || id != expected || id != plugIn->interface) return kIOReturnUnsupported;
  interface = SmartAccess::Of<Interface>(service);
  return kIOReturnSuccess;
}

}  // namespace

IOReturn IOCreatePlugInInterfaceForService(const io_service_t& service, const std::string& type,
                                           const std::string& interfaceType,
                                           IOCFPlugInInterface& plugIn) {
  const registry::Found entry(RegistryAccess::Id(service));
  if (!entry || !entry.Live()) return kIOReturnNoDevice;
  if (IOReturn code = machine::FaultCode("smart.plugin", {disks::DriveOf(entry.Id())})) return code;
  const PlugIn* known = PlugInOf(entry);
  // The type must be the one of this service's driver, so the NVMe type is unsupported on an AHCI
  // device.
  if (!known || type != known->type || interfaceType != kIOCFPlugInInterfaceID) {
    return kIOReturnUnsupported;
  }
  plugIn = SmartAccess::Of<IOCFPlugInInterface>(entry.Id());
  return kIOReturnSuccess;
}

IOReturn IOCFPlugInInterface::QueryInterface(const std::string& id,
                                             IOATASMARTInterface& interface) const {
  return Query(service_, id, kIOATASMARTInterfaceID, interface);
}

IOReturn IOCFPlugInInterface::QueryInterface(const std::string& id,
                                             IONVMeSMARTInterface& interface) const {
  return Query(service_, id, kIONVMeSMARTInterfaceID, interface);
}

IOReturn IOATASMARTInterface::GetATAIdentifyData(void* buffer, std::uint32_t size,
                                                 std::uint32_t* returned) {
  // The drive sends a full sector whatever the caller has room for, so it lands here first. A size
  // of 100 copies 100 bytes; a size of 4096 copies 512 and reports 512.
  std::uint8_t page[512] = {};
  const IOReturn code = AtaRead(service_, 0xEC, 0, page);
  if (code != kIOReturnSuccess) return code;
  const std::uint32_t length = std::min<std::uint32_t>(size, sizeof page);
  std::memcpy(buffer, page, length);
  if (returned) *returned = length;
  return code;
}

// The command is the same as for the thresholds; the features value selects which page comes back.
IOReturn IOATASMARTInterface::SMARTReadData(void* buffer512) {
  return AtaRead(service_, 0xB0, 0xD0, buffer512);
}

IOReturn IOATASMARTInterface::SMARTReadDataThresholds(void* buffer512) {
  return AtaRead(service_, 0xB0, 0xD1, buffer512);
}

// Kind 0 asks for the controller's page, selected by 1 in dword 10; another kind is the namespace
// whose page is wanted, selected by 0. Either fills 4096 bytes.
IOReturn IONVMeSMARTInterface::GetIdentifyData(void* buffer4096, std::uint32_t kind) {
  return NvmeRead(service_, 0x06, kind, kind == 0 ? 1 : 0, buffer4096, 4096);
}

IOReturn IONVMeSMARTInterface::GetLogPage(void* buffer, std::uint32_t page, std::uint32_t dwords) {
  // The count is one less than the dwords wanted: 127 reads 128 * 4 = 512 bytes, and page 2 then
  // gives 0x007F0002. Widening to 64 bits before adding keeps the length from wrapping.
  return NvmeRead(service_, 0x02, 0xFFFFFFFF, page | dwords << 16, buffer,
                  (std::uint64_t{dwords} + 1) * 4);
}

}  // namespace mac
