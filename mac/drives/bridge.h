// Blocks that the USB bridges answer themselves, whatever drive is behind them.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

// INQUIRY. False: another block.
bool Inquiry(const Drive&, const ScsiTask&);

// INQUIRY, version and configuration of the bridge, its firmware and its relink. `firmwareCode`
// ends the firmware that this bridge takes. False: another block. The bridges of `usb-sata`,
// `usb-nvme`.
bool BridgeBlock(Drive&, const ScsiTask&, std::uint8_t firmwareCode);

}  // namespace mac::drives
