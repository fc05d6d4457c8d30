// SCSI commands that a bridge or a kernel driver translates for an NVMe drive, and the operations
// of the system's own NVMe driver.
//
// An internal drive has no kernel driver of the maker's: its path says "entry_id:0". Of the SCSI
// commands only SECURITY PROTOCOL IN and OUT reach it then, as NVMe commands through the system's
// service behind "smart_if_id:". The in-box operations always take that way.

#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "Dev/ZOR/Transfers/drive_turns.h"
#include "Dev/ZOR/ZORCommon/nvme_controller.h"
#include "Dev/ZOR/ZORCommon/nvme_records.h"
#include "Dev/ZOR/ZORCommon/snt_transfer.h"

// Each request holds a turn at the drive: the Thunderbolt drive's window takes one at a time.
class MacSNTXfer : public ISNTXfer {
 public:
  explicit MacSNTXfer(DEVICE_BDF controller) : controller_(std::move(controller)) {}

  ISNTXfer* Clone() override { return new MacSNTXfer(controller_); }
  void Release() override { delete this; }
  std::string GetCtrlPath() override;  // with the zero that ends it, unless it is empty
  IDriveTurn* TakeTurn() override { return TakeTurnAt(GetCtrlPath()); }

  int NoData(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned timeout) override;  // always 3
  int DataOut(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned char* data, unsigned long length,
              unsigned timeout) override;
  int DataIn(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned char* data, unsigned long length,
             unsigned timeout) override;

  // 1; 13 the drive refused; 3 not reachable, or nothing that could be sent.
  int InboxGetFWInfo(FWSlotData* slots, unsigned length, unsigned timeout) override;
  int InboxDownloadFW(unsigned long length, unsigned long offset, const unsigned char* image,
                      unsigned long imageLength, unsigned timeout) override;
  int InboxActivateFW(unsigned slot, unsigned timeout) override;  // in use after the next reset
  int ExecuteStorageQueryProperty(eQueryType type, unsigned char* data, unsigned long length,
                                  unsigned extra) override;
  int ExtractTelemHostInitDump(std::vector<unsigned char>& dump) override;  // always 3

 private:
  int _DataInOut(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned char* data,
                 unsigned long length, unsigned char direction, unsigned timeout);
  int SendSecurityProtocol(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned char* data,
                           unsigned long length, unsigned char direction, unsigned timeout);
  // To the system's own driver. None: not reachable.
  std::optional<NVMeCQE> SendInbox(const NVMeAdminCommandSet& command, void* data,
                                   unsigned long length, int direction, unsigned timeout);

  DEVICE_BDF controller_;
  uint64_t entryId_ = 0;  // 0: not known yet, or no driver of the maker's
};
