#include "Dev/ZOR/Transfers/scsi_pass_through.h"

#include <cerrno>

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/drive_address.h"
#include "Dev/ZOR/ZORCommon/driver_channel.h"
#include "Dev/ZOR/ZORCommon/errors.h"
#include "Dev/ZOR/ZORCommon/results.h"
#include "Dev/ZOR/ZORCommon/scsi_sense.h"

namespace {

constexpr wchar_t kModule[] = L"SILUX";
constexpr unsigned long kLongestBlock = 16;

// Runs one public transfer. Exceptions end here.
template <class Step>
int Guarded(const char* function, unsigned long cdbLength, Step step) try {
  return cdbLength <= kLongestBlock ? step() : SILC_NOT_SENT;
} catch (const std::exception& e) {
  TP_LOG_AS(function, kModule, Failure, L"std exception, what: " << e.what());
  return SILC_STD_EXCEPTION;
} catch (...) {
  TP_LOG_AS(function, kModule, Failure, L"Unexpected error occurred, err: " << errno);
  return SILC_FAILED;
}

}  // namespace

int DriverScsiXfer::Open() {
  const int result = OpenDrive(path_, entryId_);
  lastError = result == SILC_OPEN_FAILED ? ENODEV : 0;
  return result;
}

int DriverScsiXfer::Close() {
  entryId_ = 0;
  return SILC_OK;
}

int DriverScsiXfer::Send(const unsigned char* cdb, unsigned long cdbLength,
                         const std::vector<unsigned char>& data, unsigned timeout,
                         unsigned char direction, unsigned char& status) {
  unsigned char sense[kSenseLength] = {};
  const CommandInTurn command(timeout);
  const bool noData = data.empty() && direction != MacDriverUtility::FROM_DRIVE;
  const int result =
      MacDriverUtility::SendSCSIcmd(entryId_, cdb, static_cast<unsigned char>(cdbLength),
                                    noData ? nullptr : const_cast<unsigned char*>(data.data()),
                                    data.size(), direction, timeout, sense, sizeof sense, &status);
  lastError = MacDriverUtility::ErrorOf(result);
  if (result != MacDriverUtility::COMPLETED) return result;

  std::copy(sense, std::end(sense), sense_);
  return result;
}

int DriverScsiXfer::NonData(unsigned char* cdb, unsigned long cdbLength, unsigned timeout) {
  return Guarded(__func__, cdbLength, [&] {
    return _DataInOut(cdb, cdbLength, {}, timeout, MacDriverUtility::NO_DATA);
  });
}

int DriverScsiXfer::DataIn(unsigned char* cdb, unsigned long cdbLength,
                           std::vector<unsigned char>& data, unsigned timeout) {
  return Guarded(__func__, cdbLength, [&] {
    return _DataInOut(cdb, cdbLength, data, timeout, MacDriverUtility::FROM_DRIVE);
  });
}

int DriverScsiXfer::DataOut(unsigned char* cdb, unsigned long cdbLength,
                            const std::vector<unsigned char>& data, unsigned timeout) {
  return Guarded(__func__, cdbLength, [&] {
    return _DataInOut(cdb, cdbLength, data, timeout, MacDriverUtility::TO_DRIVE);
  });
}

int MacSAT::Open() {
  const int result = DriverScsiXfer::Open();
  return result == SILC_OK && entryId_ == 0 ? SILC_FAILED : result;
}

int MacSAT::_DataInOut(const unsigned char* cdb, unsigned long cdbLength,
                       const std::vector<unsigned char>& data, unsigned timeout,
                       unsigned char direction) {
  if (entryId_ == 0 && Open() != SILC_OK) {
    TP_LOG(kModule, Failure, L"Failed to open device.. ");
    return SILC_OPEN_FAILED;
  }
  unsigned char status = 0;
  const int result = Send(cdb, cdbLength, data, timeout, direction, status);
  if (result != MacDriverUtility::COMPLETED) {
    TP_LOG(kModule, Failure, L"SendSCSICmd failed, status: " << result);
    return SILC_SCSI_REQUEST_FAILED;
  }
  if (status != 0) {
    TP_LOG(kModule, Failure, L"SCSI status is not ok, status: " << unsigned{status});
    return SILC_STATUS_NOT_GOOD;
  }
  return SILC_OK;
}

int MacSNT::DataIn(unsigned char* cdb, unsigned long cdbLength, std::vector<unsigned char>& data,
                   unsigned timeout) {
  const char* function = __func__;
  return Guarded(function, cdbLength, [&]() -> int {
    try {
      return _DataInOut(cdb, cdbLength, data, timeout, MacDriverUtility::FROM_DRIVE);
    } catch (const NVMeCmdException& e) {
      if (e.kind == NVMeCmdException::OPEN_FAILED) {
        TP_LOG_AS(function, kModule, Failure, L"Failed to open device.");
        return SILC_OPEN_FAILED;
      }
      TP_LOG_AS(function, kModule, Failure, L"Device status not okay");
      return SILC_STATUS_NOT_GOOD;
    }
  });
}

int MacSNT::_DataInOut(const unsigned char* cdb, unsigned long cdbLength,
                       const std::vector<unsigned char>& data, unsigned timeout,
                       unsigned char direction) {
  if (entryId_ == 0 && Open() != SILC_OK) {
    throw NVMeCmdException(NVMeCmdException::OPEN_FAILED, 0, nullptr);
  }
  unsigned char status = 0;
  const int result = Send(cdb, cdbLength, data, timeout, direction, status);
  if (result != MacDriverUtility::COMPLETED) {
    TP_LOG(kModule, Failure, L"SCSI status is not ok, status: " << result);
    throw NVMeCmdException(NVMeCmdException::STATUS_NOT_GOOD, 0, nullptr);
  }
  // A refusal counts as done, and callers look at the sense data alone. A busy bridge gives none.
  if (status != 0 && sense_[0] == 0) {
    sense_[0] = ParsedSense::FIXED;
    sense_[2] = ParsedSense::NOT_READY;
  }
  return SILC_OK;
}
