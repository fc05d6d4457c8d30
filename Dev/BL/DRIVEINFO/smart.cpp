// A drive's health, as it says itself.

#include "Dev/BL/DRIVEINFO/drive_reader.h"

namespace {

// The drive counts from critical to good; the record the other way round, but only here.
uint32_t BytesWrittenStatus(int told) {
  // Mirrors the scale around 2: a told 1 (critical) becomes 3, a told 3 (good) becomes 1, and 2
  // stays. Whatever lies outside the range becomes 0, not evaluated.
  return told >= ISILDevSMARTInfo::CRITICAL && told <= ISILDevSMARTInfo::GOOD ? 4 - told : 0;
}

// Cells are appended row after row, so row r, column c lies at r * columns + c: with 5 columns,
// row 2, column 3 is values[13].
void SetTable(ISILDevSMARTInfo& smart, SmartInfoCommon& record) {
  record.rows = static_cast<uint8_t>(smart.GetSmartCount());
  record.columns = static_cast<uint8_t>(smart.GetSmartTypeCount());
  for (int column = 0; column < record.columns; ++column) {
    record.headers.push_back(TextOr(smart.GetHeader(static_cast<char>(column)), "Unknown"));
  }
  char text[100] = {};
  for (int row = 0; row < record.rows; ++row) {
    for (int column = 0; column < record.columns; ++column) {
      smart.GetSmartStr(static_cast<char>(row), static_cast<char>(column), text, sizeof text);
      record.values.push_back(text);
    }
  }
}

}  // namespace

// Only reads out what `smart` holds; `_UpdateHealth` has run Execute and tested the checksum
// before it comes here.
SmartInfoCommon _FillSmartInfoCommon(ISILDevSMARTInfo& smart, unsigned drive) {
  SmartInfoCommon record(drive);
  SetTable(smart, record);
  record.text = TextOr(smart.GetSmartDataBuf(), "");
  record.powerCycles = static_cast<uint32_t>(smart.GetPOC());
  record.bytesWritten = smart.GetTBW();
  record.bytesWrittenStatus = BytesWrittenStatus(smart.GetTBWStatus());
  const int health = smart.GetHealthStatus();
  // Kept on the drive's own scale, unlike the status of the bytes written.
  record.health =
      health >= ISILDevSMARTInfo::CRITICAL && health <= ISILDevSMARTInfo::GOOD ? health : 0;
  record.temperature = smart.GetTemperatureCelsius();
  record.isChecksumValid = smart.IsCheckSumValidate();
  record.isTemperatureAbnormal = smart.IsTempAbnormal();
  record.isHealthFair = smart.IsHealthFair();
  record.isHealthCritical = smart.IsHealthCritical();
  record.isReadOnly = smart.IsReadOnlyMode();
  return record;
}
