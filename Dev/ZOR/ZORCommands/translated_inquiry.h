// Plain SCSI questions to an NVMe drive, answered by the bridge or the driver that translates.
//
// All operations throw `NVMeCmdException`; the members then keep what they held.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommands/inquiry_data.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class SNTInquiryDevice : public InquiryData {
 public:
  explicit SNTInquiryDevice(ISNTXfer* transfer) : transfer_(transfer) {}  // takes it over

  void Inquiry();                 // fills the members
  std::string GetUnitSerialNo();  // as the drive gives it, blanks included

 private:
  Owned<ISNTXfer> transfer_;
};

class SNTReadCapacity {
 public:
  explicit SNTReadCapacity(ISNTXfer* transfer) : transfer_(transfer) {}  // takes it over

  void ReadCapacity();  // fills the members

  uint32_t lastLogicalBlockAddress = 0;
  uint32_t blockLength = 0;  // bytes

 private:
  void _ParseForReadCap10(const std::vector<uint8_t>& reply);

  Owned<ISNTXfer> transfer_;
};

class SNTLogSense {
 public:
  explicit SNTLogSense(ISNTXfer* transfer) : transfer_(transfer) {}  // takes it over

  // False when the drive doesn't tell its temperature.
  bool GetTemeperature(unsigned char& celsius);

 private:
  bool _IsLogSenseTemperaturePageSupport();

  Owned<ISNTXfer> transfer_;
};
