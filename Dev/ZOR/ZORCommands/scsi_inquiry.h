// INQUIRY and READ CAPACITY for USB drives that answer only plain SCSI.
//
// These two send straight to the kernel driver that the device path names, without a transfer. All
// operations throw `ZORCommandsLExcept`; the members then keep what they held.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommands/inquiry_data.h"

// `InquirySupportedVPD` comes before the two last inquiries: they send nothing and change nothing
// when the drive doesn't list their page.
class SCSIInquiryDevice : public InquiryData {
 public:
  explicit SCSIInquiryDevice(const char* devicePath) : path_(devicePath ? devicePath : "") {}

  void Inquiry();
  void InquirySupportedVPD();  // empty when the drive refuses: many have no such pages
  void InquiryUnitSerialNumber();
  void InquiryBlockDeviceCharacteristics();

  std::string unitSerialNumber;
  bool isNonRotating = false;
  std::vector<uint8_t> supportedVPDPages;

  // What the pages say, as the drive returns them.
  void _CheckSupportedVPD(const std::vector<uint8_t>& page);
  void _ParseUnitSerialNumber(const std::vector<uint8_t>& page);
  static uint16_t _ParseBlockDeviceCharacteristics(
      const std::vector<uint8_t>& page);  // rotation rate

 private:
  bool IsSupported(uint8_t page) const;

  std::string path_;
};

class SCSIReadCapacity {
 public:
  explicit SCSIReadCapacity(const char* devicePath) : path_(devicePath ? devicePath : "") {}

  void ReadCapacity();
  void _Parse(const std::vector<uint8_t>& reply);

  uint64_t blockLength = 0;  // bytes
  uint64_t lastLogicalBlockAddress = 0;

 private:
  std::string path_;
};
