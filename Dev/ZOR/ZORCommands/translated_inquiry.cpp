#include "Dev/ZOR/ZORCommands/translated_inquiry.h"

#include <algorithm>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/errors.h"

namespace {

using Bytes = std::vector<uint8_t>;

// What a command reports when it fails. The transfer's result stands between the texts.
struct Report {
  const char* operation;
  const wchar_t* failed;
  const wchar_t* end;
  const wchar_t* refused;  // null: a refusal is a failure like any other
  const wchar_t* module;
};
constexpr wchar_t kCommands[] = L"ZORCommands";
constexpr Report kInquiry = {"Inquiry", L"INQUIRY failed err[", L"]", nullptr, kCommands};
constexpr Report kVPD = {"_GetDataFromVPD", L"DataIn failed, err: ", L"",
                         L"Status is not ok, err: ", kCommands};
constexpr Report kReadCapacity = {"ReadCapacity", L"ReadCap failed err[", L"]",
                                  L"ReadCap failed err[", L"ZOR"};
constexpr Report kLogSense = {"_ExecuteLogSense", L"Log Sense command failed err[", L"]", nullptr,
                              L"ZOR"};

Bytes Ask(ISNTXfer& transfer, const Bytes& block, size_t size, const Report& report) {
  Bytes reply(size);
  uint8_t sense[32] = {};
  SNTOutput_D2H out{sense, sizeof sense};
  const SNTInput_H2D in{block.data(), static_cast<uint32_t>(block.size())};
  const int result = transfer.DataIn(out, in, reply.data(), reply.size(), kCommandTimeout);
  if (result == SILC_OK) return reply;

  const bool isRefusal = result == SILC_STATUS_NOT_GOOD && report.refused != nullptr;
  TP_LOG_AS(report.operation, report.module, Failure,
            (isRefusal ? report.refused : report.failed) << result << report.end);
  if (isRefusal) throw NVMeCmdException(NVMeCmdException::STATUS_NOT_GOOD, 0, nullptr);
  throw NVMeCmdException(NVMeCmdException::OTHER, static_cast<uint32_t>(transfer.lastError),
                         nullptr);
}

constexpr uint8_t kSerialNumberPage = 0x80;

Bytes _GetDataFromVPD(ISNTXfer& transfer, uint8_t page) {
  constexpr uint8_t kSize = InquiryData::kSize;
  return Ask(transfer, {0x12, 1, page, 0, kSize, 0}, kSize, kVPD);
}

std::string _ParseUnitSerialNo(const Bytes& page) {
  if (page[1] != kSerialNumberPage) {
    TP_LOG(kCommands, Failure,
           L"Unexpected data format returned, page code: " << unsigned{page[1]});
    throw NVMeCmdException(NVMeCmdException::UNEXPECTED_DATA, 0, nullptr);
  }
  const ByteView number = ByteView(page).Part(4, ByteView(page).Big16(2));
  return {number.begin(), number.end()};
}

Bytes _ExecuteLogSense(ISNTXfer& transfer, uint8_t page) {
  constexpr uint8_t kCurrentValues = 1 << 6;
  return Ask(transfer, {0x4D, 0, static_cast<uint8_t>(kCurrentValues | page), 0, 0, 0, 0, 2, 0, 0},
             512, kLogSense);
}
constexpr uint8_t kSupportedPages = 0x00;
constexpr uint8_t kTemperaturePage = 0x0D;

}  // namespace

void SNTInquiryDevice::Inquiry() {
  _Parse(Ask(*transfer_, {0x12, 0, 0, 0, kSize, 0}, kSize, kInquiry));
}

std::string SNTInquiryDevice::GetUnitSerialNo() {
  return _ParseUnitSerialNo(_GetDataFromVPD(*transfer_, kSerialNumberPage));
}

void SNTReadCapacity::ReadCapacity() {
  _ParseForReadCap10(Ask(*transfer_, {0x25, 0, 0, 0, 0, 0, 0, 0, 0, 0}, 8, kReadCapacity));
}

void SNTReadCapacity::_ParseForReadCap10(const Bytes& reply) {
  lastLogicalBlockAddress = ByteView(reply).Big32(0);
  blockLength = ByteView(reply).Big32(4);
}

bool SNTLogSense::_IsLogSenseTemperaturePageSupport() {
  const Bytes pages = _ExecuteLogSense(*transfer_, kSupportedPages);
  return std::any_of(&pages[4], &pages[7],
                     [](uint8_t page) { return (page & 0x3F) == kTemperaturePage; });
}

bool SNTLogSense::GetTemeperature(unsigned char& celsius) {
  if (!_IsLogSenseTemperaturePageSupport()) return false;
  celsius = _ExecuteLogSense(*transfer_, kTemperaturePage)[9];
  return true;
}
