#include "Dev/ZOR/DeviceObjects/nvme_firmware_update.h"

#include <algorithm>
#include <vector>

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/inbox_nvme.h"
#include "Dev/ZOR/ZORCommands/nvme_firmware.h"
#include "Dev/ZOR/ZORCommands/nvme_identify_device.h"

namespace {

constexpr uint32_t kSlot = 1;

uint32_t PieceSize(const NVMeIdentifyCtrlData& controller, uint32_t otherwise) {
  return controller.FwUpdateGranularityValid ? controller.FwUpdateGranularity : otherwise;
}

// Calls `send(length, offset, data)` for each piece, in order. Only the last may be shorter.
template <class Send>
void InPieces(const FirmwareImage& image, uint32_t pieceSize, Send send) {
  for (uint64_t offset = 0; offset < image.size; offset += pieceSize) {
    const uint64_t length = std::min<uint64_t>(pieceSize, image.size - offset);
    send(static_cast<uint32_t>(length), static_cast<uint32_t>(offset), image.data + offset);
  }
}

NVMeIdentifyCtrlData Identify(INVMeXfer& transfer) {
  NVMeIdentifyDevice device(transfer.Clone());
  device.IdentifyController();
  return device.controller;
}

}  // namespace

int NvmeFirmwareResult(int kind) {
  switch (kind) {
    case NVMeCmdException::STATUS_NOT_GOOD:
      return DEV_STATUS_NOT_GOOD;
    case NVMeCmdException::OPEN_FAILED:
      return DEV_OPEN_FAILED;
    case NVMeCmdException::REQUEST_FAILED:
      return DEV_REQUEST_FAILED;
    case NVMeCmdException::TRANSFER_FAILED:
      return DEV_TRANSFER_FAILED;
    case NVMeCmdException::STD_EXCEPTION:
      return DEV_STD_EXCEPTION;
  }
  return DEV_FAILED;
}

void RequireWhole(const wchar_t* module, const FirmwareImage& image) {
  const bool isWhole = image.size % 4 == 0 && (image.data != nullptr || image.size == 0);
  if (isWhole) return;
  TP_LOG_AS("Execute", module, Failure, L"Unexpected firmware size: " << image.size);
  throw NVMeCmdException(NVMeCmdException::OTHER, 0, nullptr);
}

void UpdateByCommands(INVMeXfer& transfer, const FirmwareImage& image) {
  const NVMeIdentifyCtrlData controller = Identify(transfer);
  NVMeFwDownload download(transfer.Clone());
  InPieces(image, PieceSize(controller, 4096), [&](uint32_t length, uint32_t offset, auto* data) {
    download.DownloadFWImg(length, offset, data);
  });
  if (controller.NVMeVersion >= 1.3) {
    NVMeFwActivateTarnel(transfer.Clone()).ActivateFW(kSlot);
  } else {
    NVMeFwActivate(transfer.Clone()).ActivateFW(kSlot);
  }
}

void UpdateBySystem(ISNTXfer& transfer, const FirmwareImage& image) {
  const auto controller = NVMeInboxQueryProperty(transfer.Clone()).GetIdentifyController();
  NVMeInboxFwUpdate update(transfer.Clone());
  InPieces(image, PieceSize(controller, 16384), [&](uint32_t length, uint32_t offset, auto* data) {
    update.DownloadFW(length, offset, data);
  });
  update.ActivateFW(kSlot);
}

// Cards take full pieces only: the last is filled up with zeros.
void UpdateCard(INVMeXfer& transfer, const FirmwareImage& image) {
  const uint32_t pieceSize = PieceSize(Identify(transfer), 4096);
  NVMeFwDownload download(transfer.Clone());
  InPieces(image, pieceSize, [&](uint32_t length, uint32_t offset, auto* data) {
    std::vector<unsigned char> piece(data, data + length);
    piece.resize(pieceSize);
    download.DownloadFWImg(pieceSize, offset, piece.data());
  });
  NVMeFwActivateSDXC(transfer.Clone()).ActivateFW(kSlot);
}
