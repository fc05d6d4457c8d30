// What a plug-in would offer that knows the TCG security of internal drives. None does so far: the
// manager then takes these drives for unlocked.

#pragma once

#include "Dev/ZOR/ZORCommon/interface_ids.h"

// Whether an ATA drive has TCG security.
class ISILTCGInfo {
 public:
  static constexpr const char* kInterface = kInterfaceDiskInformation;

  struct Information {
    bool isSupported = false;
  };

  virtual ~ISILTCGInfo() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
  virtual const Information* GetInformation() = 0;  // the object's; null: it has none
};

// Of a drive that has it.
class ITCGStatus {
 public:
  virtual ~ITCGStatus() = default;
  virtual void Release() = 0;
  virtual bool IsSupported() = 0;
  virtual bool IsEnabled() = 0;
  virtual bool IsLocked() = 0;
};

class ISILTCGStatus {
 public:
  static constexpr const char* kInterface = kInterfaceLockStatus;

  virtual ~ISILTCGStatus() = default;
  virtual void Release() = 0;
  virtual int GetStatus(ITCGStatus** status) = 0;  // 1, and an object that belongs to the caller
};
