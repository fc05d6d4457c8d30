// `ISILDevInfo` for every drive family.
//
// What differs is how a drive is asked. A family writes that as a `Drive`: the record below, with
// an `Execute` that fills it, and a `BridgeVersion` where there is a bridge.
//
//   class AtaDrive : public DriveIdentity { public: AtaDrive(...); int Execute(); };
//   using ZORDevInfoAta = DeviceInfo<AtaDrive>;

#pragma once

#include <string>
#include <utility>
#include <vector>

#include "Dev/Foun/texts.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"

// What a drive says of itself, as the getters hand it out. `Drive`s set other first values where
// their family has some.
struct DriveIdentity {
  // A terminated text, or nothing: then the getter answers null.
  struct Text : std::vector<char> {
    Text& operator=(const std::string& text) {
      tp_strutils::StrToChVec(*this, text);
      return *this;
    }
    const char* OrNull() const { return empty() ? nullptr : data(); }
  };

  Text serialNumber, modelNumber, firmwareRevision, readBuffer, furtherText, manufacturer;
  bool isSolidState = false;
  int highestSataMode = 0;
  int currentSataMode = 0;
  int ataStandard = 0;
  double nvmeStandard = 0;
  uint8_t multipleSectors = 0;
  uint64_t sectorSize = 0;
  uint64_t worldWideName = 0;
  uint64_t maxLba = 0;
  bool isLocked = false;
  bool isTrimSupported = false;
  bool isHostBufferSupported = false;
  bool isHostBufferEnabled = false;

  const char* BridgeVersion() { return ""; }
};

template <class Drive>
class DeviceInfo : public ISILDevInfo {
 public:
  template <class... Arguments>
  explicit DeviceInfo(Arguments&&... arguments) : drive_(std::forward<Arguments>(arguments)...) {}

  void Release() override { delete this; }
  int Execute() override { return drive_.Execute(); }

  const char* GetSN() override { return drive_.serialNumber.OrNull(); }
  const char* GetMN() override { return drive_.modelNumber.OrNull(); }
  const char* GetFR() override { return drive_.firmwareRevision.OrNull(); }
  const char* GetRB() override { return drive_.readBuffer.OrNull(); }
  const char* GetORV() override { return drive_.furtherText.OrNull(); }
  const char* GetManufacturer() override { return drive_.manufacturer.OrNull(); }
  bool IsTypeSSD() override { return drive_.isSolidState; }
  int GetHighestSataMode() override { return drive_.highestSataMode; }
  int GetCurrentSataMode() override { return drive_.currentSataMode; }
  int GetAtaStd() override { return drive_.ataStandard; }
  double GetNvmeStd() override { return drive_.nvmeStandard; }
  unsigned GetMultiSector() override { return drive_.multipleSectors; }
  unsigned long long GetSectorSize() override { return drive_.sectorSize; }
  unsigned long long GetWWID() override { return drive_.worldWideName; }
  unsigned long long GetMaxLba() override { return drive_.maxLba; }
  bool IsSecurityLocked() override { return drive_.isLocked; }
  bool IsTrimSupported() override { return drive_.isTrimSupported; }
  bool IsHMBSupported() override { return drive_.isHostBufferSupported; }
  bool IsHMBEnabled() override { return drive_.isHostBufferEnabled; }
  const char* GetBBVersion() override { return drive_.BridgeVersion(); }

 private:
  Drive drive_;
};
