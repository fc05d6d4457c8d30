// New content for the maker's portable SATA drives: firmware, and the secure area of those that
// speak the legacy protocol.

#pragma once

#include "Dev/ZOR/ZORCommands/ata_command.h"

// Unlike the other command classes it throws nothing for a failed command: it logs the failure, and
// answers 1 or the kind of the failure. Each object is used for one command.
class RIRAUpdateCmd : private ATACommandBase {
 public:
  explicit RIRAUpdateCmd(IAtaXfer* transfer) : ATACommandBase(transfer) {}  // takes it over

  // One piece of a firmware image, at most 255 sectors, and its offset in the image. Nothing from
  // 32 MiB on can be sent.
  int UpdateFW(const std::vector<uint8_t>& piece, size_t offset);

  int SetShadowImageInfo(const std::vector<uint8_t>& page);
  int SetShadowImageData(const std::vector<uint8_t>& chunk);

 private:
  int Send(const char* operation, const AtaInput_H2D& in, const std::vector<uint8_t>& data,
           unsigned timeout = kCommandTimeout);
};
