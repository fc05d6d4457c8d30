#include "Dev/ZOR/ZORCommon/nvme_records.h"

#include <cstddef>

#include "Dev/Foun/byte_view.h"

std::vector<uint8_t> NVMeAdminCommandSet::ToRawSQE() const {
  std::vector<uint8_t> entry(64);
  PutLittle(entry, 0, (OPC & 0xFF) | (PSDT & 3) << 14 | uint32_t{CID} << 16, 4);
  PutLittle(entry, 4, NSID, 4);
  PutLittle(entry, 16, MPTR, 8);
  PutLittle(entry, 24, PRP1, 8);
  PutLittle(entry, 32, PRP2, 8);
  PutLittle(entry, 40, CDW10, 4);
  PutLittle(entry, 44, CDW11, 4);
  PutLittle(entry, 48, CDW12, 4);
  PutLittle(entry, 52, CDW13, 4);
  PutLittle(entry, 56, CDW14, 4);
  PutLittle(entry, 60, CDW15, 4);
  return entry;
}

NVMeCQE& NVMeCQE::MakeCQE(const ByteView& entry) {
  const uint32_t dwords[] = {entry.Little32(0), entry.Little32(4), entry.Little32(8),
                             entry.Little32(12)};
  return MakeCQE(dwords);
}

NVMeCQE& NVMeCQE::MakeCQE(const uint32_t* dwords) {
  const uint32_t status = dwords[3];
  DW0 = dwords[0];
  DW1 = 0;
  SQID = static_cast<uint16_t>(dwords[2] >> 16);
  SQHD = static_cast<uint16_t>(dwords[2]);
  DNR = status >> 31 & 1;
  M = status >> 30 & 1;
  CRD = static_cast<uint8_t>(status >> 28 & 3);
  SCT = status >> 25 & 7;
  SCG = SCC = status >> 17 & 0xFF;
  P = status >> 16 & 1;
  CID = static_cast<uint16_t>(status);
  return *this;
}
