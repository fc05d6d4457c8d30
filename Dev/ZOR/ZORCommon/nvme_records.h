// NVMe admin commands and their completions, as fields. Bytes on the wire are little-endian, laid
// out as the NVMe standard has them.

#pragma once

#include <cstdint>
#include <vector>

class ByteView;

// One admin command. Fill what it needs and leave the rest 0.
struct NVMeAdminCommandSet {
  uint32_t CDW15 = 0;
  uint32_t CDW14 = 0;
  uint32_t CDW13 = 0;
  uint32_t CDW12 = 0;
  uint32_t CDW11 = 0;
  uint32_t CDW10 = 0;
  uint64_t PRP2 = 0;
  uint64_t PRP1 = 0;
  uint64_t MPTR = 0;
  uint32_t NSID = 0;
  uint16_t CID = 0;
  uint32_t PSDT = 0;
  uint32_t FUSE = 0;  // never sent
  uint32_t OPC = 0;

  std::vector<uint8_t> ToRawSQE() const;  // the 64 bytes of a submission queue entry
};

// One completion. The command succeeded when `Ok`.
struct NVMeCQE {
  uint32_t DW0 = 0;  // command specific
  uint32_t DW1 = 0;  // not taken from the entry
  uint16_t SQID = 0;
  uint16_t SQHD = 0;
  uint32_t DNR = 0;
  uint32_t M = 0;
  uint8_t CRD = 0;
  uint32_t SCT = 0;  // status code type
  uint32_t SCG = 0;  // the status code, read as a generic status
  uint32_t SCC = 0;  // the same, read as a command-specific status
  uint32_t P = 0;
  uint16_t CID = 0;

  // From the 16 bytes of an entry, or from its four dwords.
  NVMeCQE& MakeCQE(const ByteView& entry);
  NVMeCQE& MakeCQE(const uint32_t* dwords);
  bool Ok() const { return SCT == 0 && SCG == 0; }
};
