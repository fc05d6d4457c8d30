/*
 * Reads the SMART data and threshold sectors of an ATA drive and turns them into a table of
 * attributes, a few single values and a JSON-like text. `Execute` clears the old findings, then
 * walks the slots of both sectors in step. Each used slot becomes a row, and some rows also set a
 * summary value such as temperature or wear. The text is made last, from the finished rows. All
 * getters read the shared `found_`, so they mean something only after `Execute`.
 */
#include "Dev/ZOR/DeviceObjects/ata_smart_info.h"

#include <cstring>
#include <iterator>
#include <numeric>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/json.h"
#include "Dev/ZOR/DeviceObjects/frame.h"

namespace {

enum Attribute : uint8_t {
  POWER_CYCLES = 12,
  RESERVED_BLOCKS = 179,
  UNCORRECTABLE_ERRORS = 187,
  TEMPERATURE = 190,
  ECC_ERRORS = 195,
  SECTORS_WRITTEN = 241,
};

// The order must match `SM_ATA_SMART_HEADER_STR_MAP`, because a column number indexes the headers
// and selects the cell in `CellText`.
enum ATA_SMART_TYPE { ID, DESCRIPTION, THRESHOLD, CURRENT, WORST, RAW, STATUS, CRITICAL_PARAM };

constexpr const char* SM_ATA_SMART_HEADER_STR_MAP[] = {
    "ID",          "Description", "Threshold", "Current Value",
    "Worst Value", "Raw Data",    "Status",    "Critical Param"};

// By `eState`.
constexpr const char* kStateTexts[] = {"", "CRITICAL", "FAIR", "OK"};

// Higher is better, and both limits belong to the better grade. With 5 and 20, a value of 20 is
// GOOD, 19 and 5 are FAIR, and 4 is CRITICAL.
ISILDevSMARTInfo::eState Graded(uint8_t current, uint8_t fairFrom, uint8_t goodFrom) {
  if (current >= goodFrom) return ISILDevSMARTInfo::GOOD;
  return current >= fairFrom ? ISILDevSMARTInfo::FAIR : ISILDevSMARTInfo::CRITICAL;
}

// Entry `n` of one of the two sectors.
template <class Entry>
Entry EntryAt(const uint8_t (&sector)[512], size_t n) {
  constexpr size_t kFirst = 2;
  Entry entry;
  // Copied rather than cast, since the entries lie at offsets that needn't suit the alignment of
  // `Entry`. With entries of 12 bytes, entry 3 starts at 2 + 3 * 12 = 38.
  std::memcpy(&entry, sector + kFirst + n * sizeof entry, sizeof entry);
  return entry;
}

// The last byte is chosen so that all 512 add up to a multiple of 256. If the first 511 sum to
// 1000, which leaves 232, the last must be 24.
bool _CalculateCheckSumValidate(const uint8_t (&sector)[512]) {
  return std::accumulate(std::begin(sector), std::end(sector), 0) % 256 == 0;
}

}  // namespace

int ZORDevSmartInfoAta::Execute() {
  // Cleared outside the frame's body, so a failed read leaves the defaults and not the values of
  // an earlier call.
  found_ = {};
  return Frame(module_).Run([this] { _ExecuteImp(); });
}

void ZORDevSmartInfoAta::_ExecuteImp() {
  constexpr size_t kEntries = 30, kOfflineCollection = 362;

  IATASmartDevice::ATA_SMART_READ_DATA_SEC data;
  IATASmartDevice::ATA_SMART_THRESHOLD_SEC thresholds;
  smart_->GetSmartData(data, thresholds);

  found_.isValid = _CalculateCheckSumValidate(data.bytes);
  found_.collectsOffline = data.bytes[kOfflineCollection] != 0;
  for (size_t n = 0; n < kEntries; ++n) {
    const auto entry = EntryAt<IATASmartDevice::SmartAttributeData>(data.bytes, n);
    const auto limit = EntryAt<IATASmartDevice::SmartThresholdData>(thresholds.bytes, n);
    // An id of 0 marks an unused slot. Used ones may follow it, so the loop goes on.
    if (entry.id == 0) continue;
    const ByteView raw(entry.raw, sizeof entry.raw);
    _SetSmartAttribute({entry.id, limit.threshold, entry.current, entry.worst, raw.Little64(0),
                        entry.id == RESERVED_BLOCKS});
  }
  // Must come after the loop and after `isValid` is set: it goes by `GetSmartCount`, so a wrong
  // checksum gives "{}".
  found_.text = _MakeSmartDataBuffer();
}

void ZORDevSmartInfoAta::_SetSmartAttribute(const SataSmartInfoType& row) {
  constexpr uint64_t kSector = 512;
  // Every attribute gets a row, also those the switch doesn't know. Should an id come twice, both
  // rows stay and the later one sets the summary value.
  found_.rows.push_back(row);
  switch (row.id) {
    case POWER_CYCLES:
      found_.powerCycles = static_cast<uint32_t>(row.raw);
      break;
    case RESERVED_BLOCKS:
      found_.health = StateOf(row);
      break;
    case TEMPERATURE:
      // Only the low 16 bits count: a raw value of 0x2A150023 gives 0x0023, which is 35.
      found_.temperature = static_cast<uint16_t>(row.raw);
      break;
    case SECTORS_WRITTEN:
      // Can't overflow: 48 bits times 512 need at most 57 bits.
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
      // For these two the raw count decides, whatever the normalized value says: a single error is
      // CRITICAL.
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
      return row.isCritical ? "true" : "false";
  }
}

// Readers of this text expect a key before each row, and it is empty.
std::string ZORDevSmartInfoAta::_MakeSmartDataBuffer() {
  // Put together by hand, because a JSON object value keeps one member per key and the equal keys
  // would overwrite each other. Two rows give {"":{...},"":{...}}.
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
  // A size of 0 must be refused here, as `size - 1u` below would wrap to a huge length. When
  // refused, `text` stays untouched.
  if (GetHeader(column) == nullptr || size == 0) return;
  const std::string cell = CellText(found_.rows[static_cast<size_t>(row)], column);
  // `copy` returns how many characters it wrote, which is where the terminator goes. With size 4,
  // "12345" becomes "123".
  text[cell.copy(text, size - 1u)] = '\0';
}
