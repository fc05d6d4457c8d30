#include "Dev/ZOR/ZORCommands/nvme_smart_table.h"

#include <exception>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"

using Setter = NVMeSmartHealthAttrSetter;

namespace {

constexpr char kOk[] = "OK";
constexpr char kFair[] = "FAIR";
constexpr char kCritical[] = "CRITICAL";

// Bits of the critical warning.
enum Warning : uint8_t {
  SPARE_LOW = 1 << 0,
  TEMPERATURE = 1 << 1,
  UNRELIABLE = 1 << 2,
  READ_ONLY = 1 << 3,
  BACKUP_FAILED = 1 << 4,
};
constexpr uint8_t kHealthWarnings = SPARE_LOW | UNRELIABLE | READ_ONLY;
constexpr uint8_t kAnyWarning = kHealthWarnings | TEMPERATURE | BACKUP_FAILED;

// Percent of the spare blocks.
constexpr uint8_t kSpareCritical = 5;
constexpr uint8_t kSpareFair = 20;

constexpr uint32_t kTooHot = 98;            // degrees Celsius
constexpr uint64_t kDataUnit = 512 * 1000;  // bytes
constexpr int kZeroCelsius = 273;           // kelvin

// The log and the maker's extension share offsets, so an attribute is known by both its ends.
template <class Row>
bool Spans(const Row& row, uint32_t first, uint32_t last) {
  return row.first == first && row.last == last;
}

// The value of a one-byte attribute, unless the log was cut off before it.
template <class Row>
const uint8_t* ByteAt(const Row& row, uint32_t offset) {
  return Spans(row, offset, offset) && row.raw.size() == 1 ? row.raw.data() : nullptr;
}

const char* SpareStatus(uint8_t spare, uint8_t threshold) {
  if (spare < kSpareCritical || spare < threshold) return kCritical;
  return spare < kSpareFair ? kFair : kOk;
}

std::string HexText(const std::vector<uint8_t>& raw) {
  constexpr char kDigits[] = "0123456789abcdef";
  std::string text;
  for (auto byte = raw.rbegin(); byte != raw.rend(); ++byte) {
    text += kDigits[*byte >> 4];
    text += kDigits[*byte & 0x0F];
  }
  text.erase(0, text.find_first_not_of('0'));
  return text.empty() ? "0" : text;
}

std::string CellText(const NVMeSmartHealthAttr& row, char column) {
  switch (column) {
    case Setter::BYTE:
      return row.first == row.last ? std::to_string(row.first)
                                   : std::to_string(row.last) + ":" + std::to_string(row.first);
    case Setter::DESCRIPTION:
      return row.name;
    case Setter::RAW_DATA:
      return HexText(row.raw);
    case Setter::STATUS:
      return row.status;
    default:
      return row.isCritical ? "true" : "false";
  }
}

void _GetSmartStrImp(const char* function, const std::vector<NVMeSmartHealthAttr>& rows, char row,
                     char column, char* buffer, unsigned char size) try {
  const NVMeSmartHealthAttr& found = rows.at(static_cast<size_t>(row));
  if (Setter::GetHeader(column) == nullptr) return;
  const std::string text = CellText(found, column);
  tp_strutils::StrNCpySecure(buffer, size, text.c_str(), text.size());
} catch (const std::exception& e) {
  TP_LOG_AS(function, L"ZORCommands", Failure, L"Unexpected std exception, what: " << e.what());
}

}  // namespace

const char* const Setter::SM_NVME_SMART_HEADER_STR_MAP[] = {"Byte", "Description", "Raw Data",
                                                            "Status", "Critical Param"};

const char* Setter::GetHeader(char column) {
  return column >= 0 && column < TYPE_COUNT ? SM_NVME_SMART_HEADER_STR_MAP[+column] : nullptr;
}

void Setter::GetSmartStr(char row, char column, char* buffer, unsigned char size) const {
  _GetSmartStrImp(__func__, rows, row, column, buffer, size);
}

void Setter::GetExtSmartStr(char row, char column, char* buffer, unsigned char size) const {
  _GetSmartStrImp(__func__, extendedRows, row, column, buffer, size);
}

uint8_t Setter::GradeHealth(const NVMeSmartHealthInfo::List& list) {
  uint8_t spare = 0;
  for (const NVMeSmartHealthInfo& info : list) {
    if (const uint8_t* warnings = ByteAt(info, 0); warnings && (*warnings & kHealthWarnings) != 0) {
      health = CRITICAL;
      return 0;
    }
    if (const uint8_t* value = ByteAt(info, 3)) {
      spare = *value;
      health = spare < kSpareCritical ? CRITICAL : spare < kSpareFair ? FAIR : GOOD;
      if (health == CRITICAL) return 0;
    }
    if (const uint8_t* threshold = ByteAt(info, 4)) {
      if (*threshold > spare) health = CRITICAL;
      return *threshold;
    }
  }
  return 0;
}

void Setter::SetNVMeSmartAttribute(const NVMeSmartHealthInfo::List& list,
                                   std::vector<NVMeSmartHealthAttr>& out) {
  const uint8_t threshold = GradeHealth(list);
  std::vector<NVMeSmartHealthAttr> graded;
  for (const NVMeSmartHealthInfo& info : list) {
    const ByteView raw(info.raw);
    const bool isCritical = Spans(info, 0, 0) || Spans(info, 3, 3) || Spans(info, 4, 4);
    const char* status = kOk;
    if (Spans(info, 0, 0) && (raw[0] & kAnyWarning) != 0) status = kCritical;
    if (const uint8_t* spare = ByteAt(info, 3)) status = SpareStatus(*spare, threshold);
    graded.push_back({info.first, info.last, status, info.name, info.raw, isCritical});

    if (Spans(info, 48, 63)) bytesWritten = raw.Little64(0) * kDataUnit;
    if (Spans(info, 112, 127)) powerCycles = raw.Little32(0);
    if (Spans(info, 1, 2)) {
      const int kelvin = raw.Little16(0);
      temperature = static_cast<int16_t>(kelvin < kZeroCelsius ? 0 : kelvin - kZeroCelsius);
    }
  }
  out = std::move(graded);
}

void Setter::SetNVMeSmartAbnormalFlag(const NVMeSmartHealthInfo::List& list) {
  uint8_t spare = 0;
  for (const NVMeSmartHealthInfo& info : list) {
    if (const uint8_t* warnings = ByteAt(info, 0)) {
      healthCritical |= (*warnings & kHealthWarnings) != 0;
      temperatureWarning |= (*warnings & TEMPERATURE) != 0;
    }
    if (const uint8_t* value = ByteAt(info, 3)) {
      spare = *value;
      healthCritical |= spare < kSpareCritical;
      healthFair |= spare >= kSpareCritical && spare < kSpareFair;
    }
    if (const uint8_t* threshold = ByteAt(info, 4)) healthCritical |= *threshold > spare;
    if (Spans(info, 8, 11) || Spans(info, 12, 15)) {  // the extension's temperatures
      temperatureWarning |= ByteView(info.raw).Little32(0) >= kTooHot;
    }
  }
}

void Setter::ClearNVMeSmartAbnormalFlag() {
  temperatureWarning = healthFair = healthCritical = readOnly = false;
}

void Setter::MakeSmartDataBuffer(std::string& text) const {
  text += "{";
  const char* separator = "";
  for (const auto* part : {&rows, &extendedRows}) {
    for (const NVMeSmartHealthAttr& row : *part) {
      Json::Value cells;
      for (char column = 0; column < TYPE_COUNT; ++column) {
        cells[GetHeader(column)] = CellText(row, column);
      }
      text += separator + ("\"\":" + JsonText(cells));
      separator = ",";
    }
  }
  text += "}";
}
