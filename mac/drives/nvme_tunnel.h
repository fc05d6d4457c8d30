// NVMe commands through a SCSI bridge, in three phases: the submission entry goes in, the command
// runs with its data, the completion comes out. What the drive refuses stands in the completion;
// the phases themselves end well.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

// All throw 5/2Ch when a phase comes out of order or with another `tag` than the first. Only the
// first starts anew.
class NvmeTunnel {
 public:
  explicit NvmeTunnel(Drive& drive) : drive_(drive) {}

  void Submit(const std::uint8_t* entry, int tag = 0, bool known = true);  // 64 bytes
  // `known` false: a command set that the drive lacks.
  void Run(const Transfer&, int tag = 0, bool formats = false);
  Bytes Completion(int tag = 0);  // 16 bytes

 private:
  Value Demand(const char* phase, int tag) const;

  Drive& drive_;
};

// The data of a phase whose block says itself which way it goes and how long it is.
Transfer StatedTransfer(const ScsiTask&, int direction, std::uint64_t length);

}  // namespace mac::drives
