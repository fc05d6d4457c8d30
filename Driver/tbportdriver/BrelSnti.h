// Turns SCSI security-protocol requests into the drive's commands, and its completions into SCSI
// status and sense.

#pragma once

#include <cstddef>
#include <cstdint>

#include "Driver/request.h"

// An NVMe security command as the drive's register window takes it: command dwords 0, 10 and 11,
// the data pointer, and the completion dword as it comes back. Little-endian.
struct _BrelCommand {
  std::uint8_t opcode;
  std::uint8_t flags;
  std::uint16_t identifier;
  std::uint8_t nvmeSpecific;
  std::uint8_t protocolSpecific[2];  // low byte first
  std::uint8_t protocol;
  std::uint32_t length;  // in bytes
  std::uint32_t address[2];
  std::uint32_t completion;  // bit 16 a flag, bits 17-24 the status code, bits 25-27 its type
};
static_assert(sizeof(_BrelCommand) == 24);
static_assert(offsetof(_BrelCommand, protocol) == 7 && offsetof(_BrelCommand, length) == 8);
static_assert(offsetof(_BrelCommand, address) == 12 && offsetof(_BrelCommand, completion) == 20);

class BrelSnti {
 public:
  // Binds a request to the command record, which is zeroed, and to the address of the DMA buffer.
  BrelSnti(_SCSI_COMMAND* request, _BrelCommand* command, unsigned long long dmaAddress);

  // False: refused, and the request says so in status and sense.
  bool translateCmd();
  bool translateSecurityProtocol();

  bool translateCpl();  // writes status and sense; true: GOOD

  bool isReEnumeration() const;  // not for the controller: the link is to go down

  void SntiSetScsiSenseData(std::uint8_t status, std::uint8_t senseKey, std::uint8_t asc,
                            std::uint8_t ascq);
  void SntiMapGenericCommandStatus(unsigned char code);
  void SntiMapCommandSpecificStatus(unsigned char code);
  void SntiMapMediaErrors(unsigned char code);

 private:
  bool Refuse();

  _SCSI_COMMAND* request_;
  _BrelCommand* command_;
  unsigned long long dmaAddress_;
};
