#include "Dev/ZOR/DeviceObjects/frame.h"

#include "Dev/Foun/logger.h"

void Frame::Log(const ZORCommandsLExcept& e) const {
  TP_LOG_AS(
      operation_, module_, Failure,
      L"ZORCommands Exception, code: " << static_cast<int>(e.kind) << L", system err: " << e.code);
}

void Frame::Log(const NVMeCmdException& e) const {
  TP_LOG_AS(operation_, module_, Failure,
            words_.nvmeCommand << static_cast<int>(e.kind) << L", err: " << e.systemError
                               << L", system err: " << e.value);
}

void Frame::Log(const std::exception& e) const {
  TP_LOG_AS(operation_, module_, Failure, words_.standard << e.what() << words_.standardEnd);
}

int AtaFirmwareResult(int kind) {
  constexpr int kFirstNvmeKind = SILC_NVME_FAILED, kLastNvmeKind = 22;
  switch (kind) {
    case SILC_STD_EXCEPTION:
      return DEV_STD_EXCEPTION;
    case SILC_SCSI_REQUEST_FAILED:
      return DEV_REQUEST_FAILED;
    case SILC_OPEN_FAILED:
      return DEV_OPEN_FAILED;
    case SILC_BUSY:
      return DEV_BUSY;
  }
  if (kind >= kFirstNvmeKind && kind <= kLastNvmeKind) {
    return DEV_TRANSFER_FAILED + kind - kFirstNvmeKind;
  }
  return DEV_FAILED;
}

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
