// What an ATA drive says of itself: its identity and its SMART sectors, read either by commands
// through a transfer or through the system's own SMART service.

#pragma once

#include <cstdint>
#include <string>

class IATAIdentifyDevice {
 public:
  struct IdentifyData {
    std::string ModelNumber;  // "UNKNOWN DRIVE" when the drive gives none
    std::string SerialNumber;
    std::string FirmwareRevision;
    std::string ModelPrefix;  // the model up to its first blank or digit; "UNKNOWN" without a model
    bool IsNonRotating = false;
    uint32_t SataGeneration = 0;
    uint32_t NegotiatedSpeed = 0;
    uint32_t AtaMajorVersion = 0;
    uint8_t MultipleSectorCount = 0;
    uint64_t LogicalSectorSize = 0;  // bytes
    uint64_t UserAddressableSectors = 0;
    uint64_t WorldWideName = 0;
    bool IsSecurityLocked = false;
    bool IsTrimSupported = false;
    bool IsLba48 = false;
  };

  virtual ~IATAIdentifyDevice() = default;
  virtual void Release() = 0;

  // By commands: throws `ZORCommandsLExcept` on failure. By the system's service: logs the failure
  // and leaves the record as it was.
  virtual void GetIdentifyData(IdentifyData& data) = 0;

  virtual bool IsInternalSSDMac() = 0;  // whether the system's service is asked
};

class IATASmartDevice {
 public:
  // The sectors as the drive returns them.
  struct ATA_SMART_READ_DATA_SEC {
    uint8_t bytes[512] = {};
  };
  struct ATA_SMART_THRESHOLD_SEC {
    uint8_t bytes[512] = {};
  };

  // Their entries, 30 each from byte 2 on. Those at the same place belong together.
  struct SmartAttributeData {
    uint8_t id;  // 0: not in use
    uint8_t flags[2];
    uint8_t current;
    uint8_t worst;
    uint8_t raw[6];  // least significant byte first
    uint8_t reserved;
  };
  struct SmartThresholdData {
    uint8_t id;
    uint8_t threshold;
    uint8_t reserved[10];
  };

  virtual ~IATASmartDevice() = default;
  virtual void Release() = 0;

  // Fills both, or throws `ZORCommandsLExcept` and writes neither.
  virtual void GetSmartData(ATA_SMART_READ_DATA_SEC& data, ATA_SMART_THRESHOLD_SEC& thresholds) = 0;
};
