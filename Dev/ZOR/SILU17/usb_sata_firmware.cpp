// Firmware of a USB-SATA drive.

#include "Dev/ZOR/SILU17/usb_sata_drive.h"
#include "Dev/ZOR/ZORCommands/portable_update.h"

int ZOR_UsbAtaWithSAT::FirmwareImageDownload(Bytes& chunk, unsigned long offset) {
  const auto body = [&]() -> int {
    const int result = RIRAUpdateCmd(NewTransfer()).UpdateFW(chunk, offset);
    return result == SILC_OK ? eResult_Done : eResult_Failed;
  };
  return Guarded(__func__, body, Abort::kError);
}

// The drive has taken the firmware into use with its last piece.
int ZOR_UsbAtaWithSAT::FirmwareImageCommit() { return eResult_Done; }
