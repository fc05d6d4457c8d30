// Objects that callers ask for although no device-family plug-in makes them yet: `Make` gives null,
// and the caller goes the way that it has without one. A plug-in that serves an interface changes
// none of its callers.
//
// Objects are made for one operation and released after it. Numeric answers are 1 for success.
// Getters hold after the operation that asks the drive has succeeded. The order of the virtual
// operations is part of the contract, as in device_objects.h.

#pragma once

#include <cstdint>
#include <vector>

#include "Dev/ZOR/ZORCommon/interface_ids.h"

// What the drive says of itself. The three operations ask the same; each has its own callers.
class ISILDevIdentify {
 public:
  static constexpr const char* kInterface = kInterfaceIdentifyDevice;

  virtual ~ISILDevIdentify() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
  virtual int ExecIdentify() = 0;
  virtual bool IsTrimSupported() = 0;
  virtual bool IsSecurityLocked() = 0;
  virtual int Identify() = 0;  // nothing is read back
};

// The drive's low power mode.
class ISILDevLPM {
 public:
  static constexpr const char* kInterface = kInterfaceLowPowerMode;

  virtual ~ISILDevLPM() = default;
  virtual void Release() = 0;
  virtual int Enable() = 0;
  virtual int Disable() = 0;
  virtual int IsEnabled(bool& enabled) = 0;
};

// How much power the drive may draw, in levels.
class ISILDevMaxPower {
 public:
  static constexpr const char* kInterface = kInterfaceMaxPower;

  virtual ~ISILDevMaxPower() = default;
  virtual void Release() = 0;
  virtual int IsPowerLevelingSupported(bool& supported) = 0;  // 9: the drive has no levels
  virtual int GetMaxPower(uint8_t& level) = 0;
  virtual int SetMaxPower(uint8_t level) = 0;
};

// ---- Security ----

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

// The state of a drive that has it.
class ITCGStatus {
 public:
  virtual ~ITCGStatus() = default;
  virtual void Release() = 0;
  virtual bool IsSupported() = 0;
  virtual bool IsEnabled() = 0;
  virtual bool IsLocked() = 0;
};

class ISILDevTCGStatus {
 public:
  static constexpr const char* kInterface = kInterfaceLockStatus;

  virtual ~ISILDevTCGStatus() = default;
  virtual void Release() = 0;
  // Hands out an object of the caller's, to be released before this one.
  virtual int GetStatus(ITCGStatus** status) = 0;
};

// By which road a drive can be reverted.
class ISILDevSecurityStatus {
 public:
  static constexpr const char* kInterface = kInterfaceSecurityStatus;

  virtual ~ISILDevSecurityStatus() = default;
  virtual void Release() = 0;
  virtual int Query() = 0;
  virtual bool IsSecuritySupported() = 0;   // false: by none
  virtual uint8_t IsClass0Supported() = 0;  // 1 or 0
  virtual bool IsTCGSupported() = 0;        // goes before Class 0
};

// The address of the drive's TCG security.
class ISILDevBaseComID {
 public:
  static constexpr const char* kInterface = kInterfaceBaseComId;

  virtual ~ISILDevBaseComID() = default;
  virtual void Release() = 0;
  virtual int Discover() = 0;
  virtual uint16_t GetBaseComID() = 0;  // 0: none was found
};

// Takes a drive of Class 0 back to its first state.
class ISILDevClass0Revert {
 public:
  static constexpr const char* kInterface = kInterfaceClass0Revert;

  virtual ~ISILDevClass0Revert() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
  virtual void SetPSID(const std::vector<uint8_t>& psid) = 0;  // capitals and digits, at most 32
};

// The two directions of a security protocol.
class ISILDevSecuritySend {
 public:
  static constexpr const char* kInterface = kInterfaceRevertSend;

  virtual ~ISILDevSecuritySend() = default;
  virtual void Release() = 0;
  virtual int Send(uint8_t protocol) = 0;
  virtual void SetPayload(const std::vector<uint8_t>& payload) = 0;
  virtual void SetComID(uint16_t address) = 0;
};

class ISILDevSecurityReceive {
 public:
  static constexpr const char* kInterface = kInterfaceRevertReceive;

  virtual ~ISILDevSecurityReceive() = default;
  virtual void Release() = 0;
  virtual int Receive(uint8_t protocol) = 0;
  virtual void SetComID(uint16_t address) = 0;
  virtual std::vector<uint8_t> GetData() = 0;
};
