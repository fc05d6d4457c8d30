// Drive acceleration ("VARDEN"), which the maker ships beside the system: libvardenlogic, with the
// load name VARDENLOGIC. What it does outlives its objects, so callers load it for each use.

#pragma once

#include <cstdint>

class IVARDENLOGIC {
 public:
  virtual ~IVARDENLOGIC() = default;
  virtual void Release() = 0;
  virtual void Init() = 0;        // once, first of all
  virtual int IsSupported() = 0;  // 1: can run here
  virtual int QueryStatus() = 0;  // 1: the codes concern a target drive

  // 1: on for this drive. `capacity` is in GiB, with two decimals.
  virtual int Enable(const char* model, const char* serial, const char* capacity, int driveNumber,
                     int mode) = 0;
  virtual int CreateREMLFile() = 0;  // 1: REML.enc was written beside the libraries. Before Enable
  virtual void Disable() = 0;

  // Of the last request, until the next one:
  //   4, 1              on
  //   4, 2              off
  //   1, 3/17 to 21/44  on, with this error
  //   3, 5              switched off
  //   0, any            Enable failed with this status
  virtual uint8_t GetResponseCode() = 0;
  virtual uint32_t GetStatusCode() = 0;

  virtual uint8_t GetUnsupportedReason() = 0;
  // Of the drive that the last status concerns.
  virtual const wchar_t* GetTargetModelName() = 0;
  virtual const wchar_t* GetTargetSerialNo() = 0;
};

extern "C" IVARDENLOGIC* CreateNew_VARDENLOGIC();
using CreateVardenLogicFunction = IVARDENLOGIC* (*)();
