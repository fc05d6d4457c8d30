// NVMe commands for a drive behind a USB bridge.
//
// The bridge takes each in three SCSI commands: the submission entry; the data, or a block without
// data that runs it; the completion entry. When the drive refuses the command, only the completion
// says so. What the bridge itself refuses shows in its sense data.

#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "Dev/ZOR/ZORCommon/nvme_records.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

struct BridgeTunnel {
  enum Direction : uint8_t { NO_DATA = 0, FROM_DRIVE = 1, TO_DRIVE = 2 };

  IScsiXfer& transfer;
  unsigned timeout;       // for each of the three
  const wchar_t* module;  // what a failure is logged under
  const char* operation;

  // What the drive says of the command. None: a part of it wasn't delivered; the rest is not sent.
  std::optional<NVMeCQE> Run(const NVMeAdminCommandSet& command, Direction direction,
                             std::vector<uint8_t>& data) const;
};
