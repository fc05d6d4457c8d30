// How an ATA drive is, by its SMART attributes.

#pragma once

#include <string>
#include <vector>

#include "Dev/Foun/release.h"
#include "Dev/ZOR/ZORCommon/ata_drive_data.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"

// What attribute `id` counts, as the maker's drives use it.
const char* _GetSmartAttributeDescriptionBrandSSD(unsigned id);

// Call `Execute` first: the getters hand out what the last call stored and never ask the drive
// themselves. Before that, and after a failed read, they answer with the defaults in `Findings`.
class ZORDevSmartInfoAta : public ISILDevSMARTInfo {
 public:
  ZORDevSmartInfoAta(const wchar_t* module, Owned<IATASmartDevice> smart)
      : module_(module), smart_(std::move(smart)) {}

  void Release() override { delete this; }

  // Data with a wrong checksum succeeds, too: the table is then hidden, the values below are not.
  int Execute() override;

  // The pointer belongs to this object and is good until the next `Execute` or `Release`.
  const char* GetSmartDataBuf() override { return found_.text.c_str(); }
  int GetPOC() override { return static_cast<int>(found_.powerCycles); }
  unsigned long long GetTBW() override { return found_.bytesWritten; }
  int GetTBWStatus() override { return found_.wear; }
  int GetHealthStatus() override { return found_.health; }
  unsigned short GetTemperatureCelsius() override { return found_.temperature; }
  int GetSmartTypeCount() override;
  // The one place that hides the table when the checksum is wrong. `GetSmartStr` and the text both
  // go by this count, so new code that reads `rows` should, too.
  size_t GetSmartCount() override { return found_.isValid ? found_.rows.size() : 0; }
  const char* GetHeader(char column) override;
  void GetSmartStr(char row, char column, char* text, unsigned char size) override;
  bool IsCheckSumValidate() override { return found_.isValid; }
  bool IsSmartOfflineDataColEnabled() override { return found_.collectsOffline; }
  bool IsTempAbnormal() override { return false; }
  bool IsHealthFair() override { return false; }
  bool IsHealthCritical() override { return false; }
  bool IsReadOnlyMode() override { return false; }

 private:
  struct SataSmartInfoType {
    uint8_t id, threshold, current, worst;
    uint64_t raw;  // 48 bits
    bool isCritical;
  };
  // Everything one `Execute` learns. It is replaced as a whole at the start of each call, so a new
  // field needs a default that means "not found".
  struct Findings {
    std::vector<SataSmartInfoType> rows;
    std::string text;
    uint32_t powerCycles = 0;
    uint64_t bytesWritten = 0;
    eState wear = NOT_EVALUATED;
    eState health = NOT_EVALUATED;
    // Stays 0xFFFF when the drive lists no temperature attribute.
    uint16_t temperature = 0xFFFF;
    bool isValid = false;
    bool collectsOffline = false;
  };

  // Grades a row from its own values alone, so the table and the summary values can't disagree.
  static eState StateOf(const SataSmartInfoType& row);
  static std::string CellText(const SataSmartInfoType& row, int column);

  void _ExecuteImp();
  void _SetSmartAttribute(const SataSmartInfoType& row);
  std::string _MakeSmartDataBuffer();

  const wchar_t* const module_;
  const Owned<IATASmartDevice> smart_;
  Findings found_;
};

using ZORUsbAtaDevSmartInfo = ZORDevSmartInfoAta;
