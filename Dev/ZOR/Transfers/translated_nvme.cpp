#include "Dev/ZOR/Transfers/translated_nvme.h"

#include <algorithm>
#include <cstring>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/nvme_log_page.h"
#include "Dev/ZOR/ZORCommon/drive_address.h"
#include "Dev/ZOR/ZORCommon/driver_channel.h"
#include "Dev/ZOR/ZORCommon/nvme_commands.h"
#include "Dev/ZOR/ZORCommon/security_block.h"
#include "Dev/ZOR/ZORCommon/transfer.h"
#include "mac/internal_drive.h"

namespace {

constexpr uint32_t kLongestBlock = 16;

// Directions of the system's driver.
enum { NO_DATA = 0, TO_DRIVE = 1, FROM_DRIVE = 2 };

NVMeAdminCommandSet Query(ISNTXfer::eQueryType type, uint32_t bytes, uint32_t nameSpace) {
  NVMeAdminCommandSet getFeature;
  switch (type) {
    case ISNTXfer::SMART_HEALTH_LOG:
      return nvme::GetLogPage(NVMeGetLogPage::SMART_HEALTH, bytes);
    case ISNTXfer::HOST_MEMORY_BUFFER:
      getFeature.OPC = 0x0A;
      getFeature.CDW10 = 0x0D;
      return getFeature;
    case ISNTXfer::IDENTIFY_CONTROLLER:
      return nvme::IdentifyController();
    default:
      return nvme::IdentifyNamespace(nameSpace);
  }
}

int ResultOf(const std::optional<NVMeCQE>& completion) {
  if (!completion) return SILC_NOT_SENT;
  return completion->Ok() ? SILC_OK : SILC_STATUS_NOT_GOOD;
}

// The sense data with which bridges refuse a command: illegal request, invalid field.
void WriteRefusal(SNTOutput_D2H& out) {
  constexpr uint8_t kSense[18] = {0x70, 0, 0x05, 0, 0, 0, 0, 10, 0, 0, 0, 0, 0x24};
  if (out.sense != nullptr) {
    std::copy_n(kSense, std::min<size_t>(out.senseLength, sizeof kSense), out.sense);
  }
}

}  // namespace

std::string MacSNTXfer::GetCtrlPath() {
  return {controller_.controlPath.begin(), controller_.controlPath.end()};
}

int MacSNTXfer::NoData(SNTOutput_D2H&, const SNTInput_H2D&, unsigned) { return SILC_NOT_SENT; }

int MacSNTXfer::DataOut(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned char* data,
                        unsigned long length, unsigned timeout) {
  return _DataInOut(out, in, data, length, MacDriverUtility::TO_DRIVE, timeout);
}

int MacSNTXfer::DataIn(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned char* data,
                       unsigned long length, unsigned timeout) {
  return _DataInOut(out, in, data, length, MacDriverUtility::FROM_DRIVE, timeout);
}

int MacSNTXfer::_DataInOut(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned char* data,
                           unsigned long length, unsigned char direction, unsigned timeout) try {
  if (controller_.namespaces.empty() || in.cdbLength > kLongestBlock) return SILC_NOT_SENT;
  if (entryId_ == 0) {
    entryId_ = RegistryId(controller_.controlPath.data(), "entry_id:").value_or(0);
  }
  const Owned<IDriveTurn> turn(TakeTurn());
  if (!turn) return SILC_NOT_SENT;
  if (entryId_ == 0) return SendSecurityProtocol(out, in, data, length, direction, timeout);

  const CommandInTurn running(timeout);
  unsigned char status = 0;
  if (MacDriverUtility::SendSCSIcmd(entryId_, in.cdb, static_cast<uint8_t>(in.cdbLength), data,
                                    length, direction, timeout, out.sense, out.senseLength,
                                    &status) != MacDriverUtility::COMPLETED) {
    return SILC_NOT_SENT;
  }
  return status == 0 ? SILC_OK : SILC_STATUS_NOT_GOOD;
} catch (const std::exception& e) {
  TP_LOG(L"SILUX", Failure, L"Unexpected std exception, what: " << e.what());
  return SILC_STD_EXCEPTION;
}

// SECURITY PROTOCOL IN and OUT say the same as their NVMe twins; no other block has one.
int MacSNTXfer::SendSecurityProtocol(SNTOutput_D2H& out, const SNTInput_H2D& in,
                                     unsigned char* data, unsigned long length,
                                     unsigned char direction, unsigned timeout) {
  const bool receive = direction == MacDriverUtility::FROM_DRIVE;
  const ByteView cdb(in.cdb, in.cdbLength);
  if (cdb[0] != (receive ? SecurityBlock::IN : SecurityBlock::OUT)) return SILC_NOT_SENT;
  const bool inSectors = cdb.Bit(4, 7);
  const uint64_t bytes = uint64_t{cdb.Big32(6)} * (inSectors ? 512 : 1);
  if (bytes > (data != nullptr ? length : 0)) return SILC_NOT_SENT;

  const auto make = receive ? nvme::SecurityReceive : nvme::SecuritySend;
  const NVMeAdminCommandSet command = make(cdb[1], cdb.Big16(2), static_cast<uint32_t>(bytes));
  const int result =
      ResultOf(SendInbox(command, data, bytes, receive ? FROM_DRIVE : TO_DRIVE, timeout));
  if (result == SILC_STATUS_NOT_GOOD) WriteRefusal(out);
  return result;
}

std::optional<NVMeCQE> MacSNTXfer::SendInbox(const NVMeAdminCommandSet& command, void* data,
                                             unsigned long length, int direction,
                                             unsigned timeout) {
  const uint64_t service = RegistryId(controller_.controlPath.data(), "smart_if_id:").value_or(0);
  if (service == 0) return std::nullopt;
  const Owned<IDriveTurn> turn(TakeTurn());
  if (!turn) return std::nullopt;
  const CommandInTurn running(timeout);

  mac::NvmeCommand entries;
  const std::vector<uint8_t> submission = command.ToRawSQE();
  std::copy(submission.begin(), submission.end(), entries.submission.begin());
  if (mac::SendNvmeCommand(service, entries, data, length, direction, timeout) !=
      mac::kIOReturnSuccess) {
    return std::nullopt;
  }
  return NVMeCQE().MakeCQE(ByteView(entries.completion.data(), entries.completion.size()));
}

int MacSNTXfer::InboxGetFWInfo(FWSlotData* slots, unsigned length, unsigned timeout) {
  constexpr size_t kReported = 7;  // slots in the drive's log page
  constexpr size_t kRevision = sizeof slots->revisions[0];
  if (slots == nullptr || length < sizeof *slots) return SILC_NOT_SENT;

  std::vector<uint8_t> page(512);
  const auto command =
      nvme::GetLogPage(NVMeGetLogPage::FIRMWARE_SLOTS, static_cast<uint32_t>(page.size()));
  const int result = ResultOf(SendInbox(command, page.data(), page.size(), FROM_DRIVE, timeout));
  if (result != SILC_OK) return result;

  *slots = {};
  slots->activeSlot = page[0] & 7;
  std::memcpy(slots->revisions, &page[8], kReported * kRevision);
  for (size_t i = 0; i < kReported; ++i) {
    if (slots->revisions[i][0] != 0) slots->count = static_cast<uint8_t>(i + 1);
  }
  return SILC_OK;
}

int MacSNTXfer::InboxDownloadFW(unsigned long length, unsigned long offset,
                                const unsigned char* image, unsigned long imageLength,
                                unsigned timeout) {
  const bool wholeDwords = length % 4 == 0 && offset % 4 == 0;
  if (image == nullptr || length == 0 || length > imageLength || !wholeDwords) return SILC_NOT_SENT;

  const auto command =
      nvme::DownloadFirmware(static_cast<uint32_t>(length), static_cast<uint32_t>(offset));
  return ResultOf(SendInbox(command, const_cast<unsigned char*>(image), length, TO_DRIVE, timeout));
}

int MacSNTXfer::InboxActivateFW(unsigned slot, unsigned timeout) {
  const auto completion =
      SendInbox(nvme::CommitFirmware(slot, nvme::AFTER_RESET), nullptr, 0, NO_DATA, timeout);
  return completion && nvme::NeedsReset(*completion) ? SILC_OK : ResultOf(completion);
}

int MacSNTXfer::ExecuteStorageQueryProperty(eQueryType type, unsigned char* data,
                                            unsigned long length, unsigned extra) {
  if (data == nullptr || length == 0) return SILC_NOT_SENT;
  return ResultOf(SendInbox(Query(type, static_cast<uint32_t>(length), extra), data, length,
                            FROM_DRIVE, kCommandTimeout));
}

int MacSNTXfer::ExtractTelemHostInitDump(std::vector<unsigned char>&) { return SILC_NOT_SENT; }
