#include "Dev/ZOR/ZORCommon/nvme_commands.h"

namespace nvme {
namespace {

NVMeAdminCommandSet Command(uint8_t opcode, uint32_t nsid, uint32_t dword10, uint32_t dword11 = 0) {
  NVMeAdminCommandSet command;
  command.OPC = opcode;
  command.NSID = nsid;
  command.CDW10 = dword10;
  command.CDW11 = dword11;
  return command;
}

uint32_t Function(uint8_t protocol, uint16_t function) {
  return uint32_t{protocol} << 24 | uint32_t{function} << 8;
}

}  // namespace

NVMeAdminCommandSet IdentifyController() { return Command(0x06, 0, 1); }
NVMeAdminCommandSet IdentifyNamespace(uint32_t nsid) { return Command(0x06, nsid, 0); }

NVMeAdminCommandSet GetLogPage(uint8_t page, uint32_t size) {
  return Command(0x02, kAllNamespaces, (size / 4 - 1) << 16 | page);
}

NVMeAdminCommandSet DownloadFirmware(uint32_t size, uint32_t offset) {
  return Command(0x11, 0, size / 4 - 1, offset / 4);
}

NVMeAdminCommandSet CommitFirmware(uint32_t slot, FirmwareUse use) {
  return Command(0x10, 0, use << 3 | (slot & 7));
}

bool NeedsReset(const NVMeCQE& completion) { return completion.SCT == 1 && completion.SCC == 0x0B; }

NVMeAdminCommandSet SecuritySend(uint8_t protocol, uint16_t function, uint32_t length) {
  return Command(0x81, 0, Function(protocol, function), length);
}
NVMeAdminCommandSet SecurityReceive(uint8_t protocol, uint16_t function, uint32_t length) {
  return Command(0x82, 0, Function(protocol, function), length);
}

}  // namespace nvme
