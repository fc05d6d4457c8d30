#include "Dev/ZOR/ZORCommands/portable_update.h"

#include "Dev/Foun/logger.h"

namespace {

constexpr wchar_t kModule[] = L"ZORCommands";

enum Command : uint8_t { SECURE_AREA = 0x8E, DOWNLOAD_MICROCODE = 0x92 };
enum Feature : uint8_t { WITH_OFFSETS_AND_SAVE = 0x03, AREA_CONTROL = 0xC2, AREA_DATA = 0xCB };

}  // namespace

int RIRAUpdateCmd::UpdateFW(const std::vector<uint8_t>& piece, size_t offset) {
  constexpr size_t kSectors = 65536;  // beyond them the offset would start again at 0
  const size_t sector = offset / kSector;
  if (sector >= kSectors) {
    TP_LOG(kModule, Failure, L"Firmware image is too long, offset: " << offset);
    return SILC_FAILED;
  }
  AtaInput_H2D in = TaskFile(DOWNLOAD_MICROCODE, WITH_OFFSETS_AND_SAVE, Sectors(piece));
  in.lbaMid = static_cast<uint8_t>(sector);
  in.lbaHigh = static_cast<uint8_t>(sector >> 8);
  return Send(__func__, in, piece, kSlowTimeout);
}

int RIRAUpdateCmd::SetShadowImageInfo(const std::vector<uint8_t>& page) {
  return Send(__func__, TaskFile(SECURE_AREA, AREA_CONTROL, Sectors(page)), page);
}

int RIRAUpdateCmd::SetShadowImageData(const std::vector<uint8_t>& chunk) {
  return Send(__func__, TaskFile(SECURE_AREA, AREA_DATA, Sectors(chunk)), chunk);
}

int RIRAUpdateCmd::Send(const char* operation, const AtaInput_H2D& in,
                        const std::vector<uint8_t>& data, unsigned timeout) try {
  if (const int result = transfer_->Open(); result != SILC_OK) {
    TP_LOG_AS(operation, kModule, Failure, L"Failed to open device, ret: " << result);
    return result;
  }
  const CloseAtEnd<IAtaXfer> close{*transfer_};
  AtaOutput_D2H out;
  const int result = transfer_->PIO_DataOut(out, in, data.data(), data.size(), timeout);
  if (result != SILC_OK) {
    TP_LOG_AS(operation, kModule, Failure, L"PIO DataOut Failed, err: " << result);
    return result;
  }
  CheckConfirmed(out);
  return SILC_OK;
} catch (const ZORCommandsLExcept& e) {
  TP_LOG_AS(operation, kModule, Failure, L"Local exception, err: " << int{e.kind});
  return e.kind;
}
