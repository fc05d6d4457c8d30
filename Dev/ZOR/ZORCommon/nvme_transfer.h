// The transfer that carries native NVMe commands. Rules for all transfers: transfer.h.
//
// Entries travel as they stand in the queues: `NVMeAdminCommandSet` builds them, `NVMeCQE` reads
// them (nvme_records.h).

#pragma once

#include <cstdint>

#include "Dev/ZOR/ZORCommon/drive_turn.h"

class INVMeXfer {
 public:
  struct NVMeSQE {
    uint8_t bytes[64] = {};
  };
  struct NVMeCQE {
    uint32_t dwords[4] = {};
  };

  virtual ~INVMeXfer() = default;
  virtual void Release() = 0;
  virtual INVMeXfer* Clone() = 0;
  virtual bool IsThirdPartyVUCSupport() = 0;  // whether a vendor tunnel reaches the drive

  virtual int SendAdminCmd_NonData(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned timeout) = 0;
  virtual int SendAdminCmd_DataOut(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data,
                                   unsigned length, unsigned timeout) = 0;
  virtual int SendAdminCmd_DataIn(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data,
                                  unsigned length, unsigned timeout) = 0;
  virtual int SendNVMCmd_NonData(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned timeout) = 0;
  virtual int SendNVMCmd_DataOut(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data,
                                 unsigned length, unsigned timeout) = 0;
  virtual int SendNVMCmd_DataIn(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data,
                                unsigned length, unsigned timeout) = 0;

  virtual IDriveTurn* TakeTurn() = 0;  // keeps others away (drive_turn.h)

  // Always 0: no transfer of this kind sets it, though commands put it into their exceptions.
  int32_t lastError = 0;
};
