#include "Dev/ZOR/ZORCommands/nvme_admin.h"

#include <algorithm>

#include "Dev/Foun/logger.h"

NVMeCmdException::eError NVMeKindOf(int transferResult) {
  switch (transferResult) {
    case SILC_STD_EXCEPTION:
      return NVMeCmdException::STD_EXCEPTION;
    case SILC_SCSI_REQUEST_FAILED:
      return NVMeCmdException::REQUEST_FAILED;
    case SILC_OPEN_FAILED:
      return NVMeCmdException::OPEN_FAILED;
    case SILC_STATUS_NOT_GOOD:
      return NVMeCmdException::STATUS_NOT_GOOD;
    case SILC_NVME_FAILED:
      return NVMeCmdException::TRANSFER_FAILED;
    default:
      return NVMeCmdException::OTHER;
  }
}

NVMeCQE SendNVMeAdmin(INVMeXfer& transfer, const NVMeAdminCommandSet& command, const NVMeData& data,
                      const NVMeReport& report, unsigned timeout) {
  INVMeXfer::NVMeSQE submission;
  const std::vector<uint8_t> entry = command.ToRawSQE();
  std::copy(entry.begin(), entry.end(), submission.bytes);
  INVMeXfer::NVMeCQE completion;

  const auto length = static_cast<unsigned>(data.length);
  const auto send = [&] {
    switch (data.direction) {
      case NVMeData::FROM_DRIVE:
        return transfer.SendAdminCmd_DataIn(&completion, &submission, data.buffer, length, timeout);
      case NVMeData::TO_DRIVE:
        return transfer.SendAdminCmd_DataOut(&completion, &submission, data.buffer, length,
                                             timeout);
      default:
        return transfer.SendAdminCmd_NonData(&completion, &submission, timeout);
    }
  };
  if (const int result = send(); result != SILC_OK) {
    TP_LOG_AS(report.operation, L"ZORCommands", Failure,
              report.failed << (report.failedEnd ? std::to_wstring(result) + report.failedEnd
                                                 : std::wstring()));
    throw NVMeCmdException(report.tellsResults ? NVMeKindOf(result) : NVMeCmdException::OTHER,
                           static_cast<uint32_t>(transfer.lastError), nullptr);
  }
  return NVMeCQE().MakeCQE(completion.dwords);
}

void CheckNVMeCompletion(const NVMeCQE& completion, const NVMeReport& report) {
  if (!completion.Ok()) RefuseNVMeCompletion(completion, report);
}

void RefuseNVMeCompletion(const NVMeCQE& completion, const NVMeReport& report) {
  const NVMeRefusalText& text = *report.refusal;
  TP_LOG_AS(report.operation, text.module, Failure,
            text.beforeType << completion.SCT << text.beforeCode << completion.SCC
                            << text.beforeSameCode << completion.SCG << text.end);
  throw NVMeCmdException(report.refused, 0, nullptr);
}
