#include "Dev/ZOR/ZORCommands/scsi_inquiry.h"

#include <algorithm>
#include <cerrno>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/drive_address.h"
#include "Dev/ZOR/ZORCommon/driver_channel.h"
#include "Dev/ZOR/ZORCommon/errors.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

namespace {

using Bytes = std::vector<uint8_t>;

enum Page : uint8_t { SUPPORTED_PAGES = 0x00, SERIAL_NUMBER = 0x80, BLOCK_DEVICE = 0xB1 };

// What follows a page's header, whose last byte says how long it is.
ByteView Body(const Bytes& page) { return ByteView(page).Part(4, ByteView(page)[3]); }

struct Question {
  const char* operation;
  const wchar_t* module;
  const wchar_t* subject;  // in the record about a failure
  Bytes block;
  size_t size;
  bool mayBeUnknown;  // to the drive: the answer is then all zeros
};

Bytes Ask(const std::string& path, const Question& question) {
  constexpr uint8_t kCheckCondition = 2;  // others, such as busy, say nothing about the command
  Bytes reply(question.size);
  uint8_t sense[32] = {};
  uint8_t status = 0;
  const int result = MacDriverUtility::SendSCSIcmd(
      RegistryId(path.c_str(), "entry_id:").value_or(0), question.block.data(),
      static_cast<uint8_t>(question.block.size()), reply.data(), reply.size(),
      MacDriverUtility::FROM_DRIVE, kCommandTimeout, sense, sizeof sense, &status);
  if (result == MacDriverUtility::COMPLETED) {
    if (status == 0) return reply;
    if (status == kCheckCondition && question.mayBeUnknown) return Bytes(question.size);
  }

  const auto error = static_cast<uint32_t>(errno);
  TP_LOG_AS(question.operation, question.module, Failure,
            L"Get scsi address failed" << question.subject);
  throw ZORCommandsLExcept(SILC_SCSI_REQUEST_FAILED, error, nullptr);
}

Bytes ReadPage(const std::string& path, const char* operation, Page page, uint8_t size,
               const wchar_t* subject) {
  return Ask(path,
             {operation, L"SCSIInquiryDevice", subject, {0x12, 1, page, 0, size, 0}, size, true});
}

}  // namespace

void SCSIInquiryDevice::Inquiry() {
  _Parse(
      Ask(path_, {__func__, L"SCSIInquiryDevice", L"", {0x12, 0, 0, 0, kSize, 0}, kSize, false}));
}

void SCSIInquiryDevice::InquirySupportedVPD() {
  _CheckSupportedVPD(ReadPage(path_, __func__, SUPPORTED_PAGES, 96, L"(page00h)"));
}

void SCSIInquiryDevice::_CheckSupportedVPD(const Bytes& page) {
  const ByteView codes = Body(page);
  supportedVPDPages.assign(codes.begin(), codes.end());
}

bool SCSIInquiryDevice::IsSupported(uint8_t page) const {
  return std::count(supportedVPDPages.begin(), supportedVPDPages.end(), page) != 0;
}

void SCSIInquiryDevice::InquiryUnitSerialNumber() {
  if (!IsSupported(SERIAL_NUMBER)) return;
  _ParseUnitSerialNumber(ReadPage(path_, __func__, SERIAL_NUMBER, 64, L"(page80h)"));
}

void SCSIInquiryDevice::_ParseUnitSerialNumber(const Bytes& page) {
  const ByteView number = Body(page);
  unitSerialNumber.assign(number.begin(), number.end());
}

void SCSIInquiryDevice::InquiryBlockDeviceCharacteristics() {
  constexpr uint16_t kNonRotating = 1;
  if (!IsSupported(BLOCK_DEVICE)) return;
  const Bytes page = ReadPage(path_, __func__, BLOCK_DEVICE, 64, L"(pageB1h)");
  if (_ParseBlockDeviceCharacteristics(page) == kNonRotating) isNonRotating = true;
}

uint16_t SCSIInquiryDevice::_ParseBlockDeviceCharacteristics(const Bytes& page) {
  return ByteView(page).Big16(4);
}

void SCSIReadCapacity::ReadCapacity() {
  _Parse(Ask(path_,
             {__func__, L"SCSIReadCapacity", L"", {0x25, 0, 0, 0, 0, 0, 0, 0, 0, 0}, 8, false}));
}

void SCSIReadCapacity::_Parse(const Bytes& reply) {
  lastLogicalBlockAddress = ByteView(reply).Big32(0);
  blockLength = ByteView(reply).Big32(4);
}
