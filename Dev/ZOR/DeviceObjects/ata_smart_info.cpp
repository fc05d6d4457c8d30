#include "Dev/ZOR/DeviceObjects/ata_smart_info.h"

#include <iterator>
#include <numeric>

#include "Dev/Foun/json.h"
#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/ZORCommon/byte_view.h"

namespace {

enum Attribute : uint8_t {
  POWER_CYCLES = 12,
  RESERVED_BLOCKS = 179,
  UNCORRECTABLE_ERRORS = 187,
  TEMPERATURE = 190,
  ECC_ERRORS = 195,
  SECTORS_WRITTEN = 241,
};

enum ATA_SMART_TYPE { ID, DESCRIPTION, THRESHOLD, CURRENT, WORST, RAW, STATUS, CRITICAL_PARAM };

constexpr const char* SM_ATA_SMART_HEADER_STR_MAP[] = {
    "ID",          "Description", "Threshold", "Current Value",
    "Worst Value", "Raw Data",    "Status",    "Critical Param"};

// By `eState`.
constexpr const char* kStateTexts[] = {"", "CRITICAL", "FAIR", "OK"};

ISILDevSMARTInfo::eState Graded(uint8_t current, uint8_t fairFrom, uint8_t goodFrom) {
  if (current >= goodFrom) return ISILDevSMARTInfo::GOOD;
  return current >= fairFrom ? ISILDevSMARTInfo::FAIR : ISILDevSMARTInfo::CRITICAL;
}

}  // namespace

int ZORDevSmartInfoAta::Execute() {
  found_ = {};
  return Frame(module_).Run([this] { _ExecuteImp(); });
}

void ZORDevSmartInfoAta::_ExecuteImp() {
  // Both sectors hold 30 entries of 12 bytes; those at the same place belong together.
  constexpr size_t kFirstEntry = 2, kEntry = 12, kEntries = 30;
  constexpr size_t kOfflineCollection = 362;

  IATASmartDevice::ATA_SMART_READ_DATA_SEC data;
  IATASmartDevice::ATA_SMART_THRESHOLD_SEC thresholds;
  smart_->GetSmartData(data, thresholds);

  const ByteView bytes(data.bytes, sizeof data.bytes);
  found_.isValid = std::accumulate(bytes.begin(), bytes.end(), 0) % 256 == 0;
  found_.collectsOffline = bytes[kOfflineCollection] != 0;
  for (size_t at = kFirstEntry; at < kFirstEntry + kEntries * kEntry; at += kEntry) {
    if (bytes[at] == 0) continue;
    const uint64_t raw = bytes.Little32(at + 5) | uint64_t{bytes.Little16(at + 9)} << 32;
    _SetSmartAttribute({bytes[at], thresholds.bytes[at + 1], bytes[at + 3], bytes[at + 4], raw});
  }
  found_.text = _MakeSmartDataBuffer();
}

void ZORDevSmartInfoAta::_SetSmartAttribute(const SataSmartInfoType& row) {
  constexpr uint64_t kSector = 512;
  found_.rows.push_back(row);
  switch (row.id) {
    case POWER_CYCLES:
      found_.powerCycles = static_cast<uint32_t>(row.raw);
      break;
    case RESERVED_BLOCKS:
      found_.health = StateOf(row);
      break;
    case TEMPERATURE:
      found_.temperature = static_cast<uint16_t>(row.raw);
      break;
    case SECTORS_WRITTEN:
      found_.bytesWritten = row.raw * kSector;
      found_.wear = StateOf(row);
      break;
  }
}

ISILDevSMARTInfo::eState ZORDevSmartInfoAta::StateOf(const SataSmartInfoType& row) {
  switch (row.id) {
    case RESERVED_BLOCKS:
      return Graded(row.current, 5, 20);
    case SECTORS_WRITTEN:
      return Graded(row.current, 24, 34);
    case UNCORRECTABLE_ERRORS:
    case ECC_ERRORS:
      return row.raw != 0 ? CRITICAL : GOOD;
  }
  return row.threshold > row.current ? CRITICAL : GOOD;
}

std::string ZORDevSmartInfoAta::CellText(const SataSmartInfoType& row, int column) {
  switch (column) {
    case ID:
      return std::to_string(row.id);
    case DESCRIPTION:
      return _GetSmartAttributeDescriptionBrandSSD(row.id);
    case THRESHOLD:
      return std::to_string(row.threshold);
    case CURRENT:
      return std::to_string(row.current);
    case WORST:
      return std::to_string(row.worst);
    case RAW:
      return std::to_string(row.raw);
    case STATUS:
      return kStateTexts[StateOf(row)];
    default:
      return row.id == RESERVED_BLOCKS ? "true" : "false";
  }
}

// Readers of this text expect a key before each row, and it is empty.
std::string ZORDevSmartInfoAta::_MakeSmartDataBuffer() {
  std::string text = "{";
  for (size_t i = 0; i < GetSmartCount(); ++i) {
    Json::Value row;
    for (int column = 0; column < GetSmartTypeCount(); ++column) {
      row[SM_ATA_SMART_HEADER_STR_MAP[column]] = CellText(found_.rows[i], column);
    }
    text += (i == 0 ? "\"\":" : ",\"\":") + JsonText(row);
  }
  return text + "}";
}

int ZORDevSmartInfoAta::GetSmartTypeCount() { return std::size(SM_ATA_SMART_HEADER_STR_MAP); }

const char* ZORDevSmartInfoAta::GetHeader(char column) {
  if (column < 0 || column >= GetSmartTypeCount()) return nullptr;
  return SM_ATA_SMART_HEADER_STR_MAP[static_cast<size_t>(column)];
}

void ZORDevSmartInfoAta::GetSmartStr(char row, char column, char* text, unsigned char size) {
  if (row < 0 || static_cast<size_t>(row) >= GetSmartCount()) return;
  if (GetHeader(column) == nullptr || size == 0) return;
  const std::string cell = CellText(found_.rows[static_cast<size_t>(row)], column);
  text[cell.copy(text, size - 1u)] = '\0';
}
