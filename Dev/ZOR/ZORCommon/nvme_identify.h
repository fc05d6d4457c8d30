// What an NVMe controller and its namespaces say of themselves. Data that is shorter than the
// structure reads as zeros.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct NVMeIdentifyCtrlData {
  std::string ModelNumber;  // "UNKNOWN DRIVE" when the drive gives none
  std::string SerialNumber;
  std::string FirmwareRevision;
  std::string RBufText;
  std::string Vendor;
  uint16_t EDSTT = 0;  // minutes of an extended self-test
  uint32_t NN = 0;     // number of namespaces
  uint8_t FwDownloadSupported = 0;
  uint8_t FormatSupported = 0;
  uint8_t SecuritySendReceiveSupported = 0;
  uint8_t SmartPerNamespace = 0;
  uint8_t APSTSupported = 0;
  uint8_t DatasetManagementSupported = 0;
  uint8_t SelfTestSupported = 0;
  uint8_t CryptoEraseSupported = 0;
  uint8_t SecureEraseAllNamespaces = 0;
  uint8_t FormatAllNamespaces = 0;
  std::string VendorText;
  double NVMeVersion = 0;
  std::vector<uint8_t> RawSerialNumber;
  uint8_t MDTS = 0;
  uint8_t HMBSupported = 0;
  uint8_t FwUpdateGranularityValid = 0;
  uint32_t FwUpdateGranularity = 0;  // bytes

  void ParseIdCtrlData(const std::vector<uint8_t>& data);

  // Bytes `first` to `last`: their printable characters; their nibbles as decimal numbers.
  static std::string _ExtractString(const std::vector<uint8_t>& data, unsigned first,
                                    unsigned last);
  static std::string _ExtractByteAsString(const std::vector<uint8_t>& data, unsigned first,
                                          unsigned last);

  // The maker's SD Express cards, which report a bare code, or their name behind one.
  static bool _IsOrvendaSDXCWithoutGroundRule(const std::string& model);
  static bool _IsOrvendaSDXCWithGroundRule(const std::string& model);
};

struct NVMeIdentifyNsData {
  struct LBAFormat {
    uint32_t RP = 0;    // relative performance
    uint8_t LBADS = 0;  // the block size as a power of two
    uint16_t MS = 0;    // metadata bytes
  };

  uint64_t NCAP = 0;  // capacity in blocks
  uint8_t NLBAF = 0;
  uint8_t FPI = 0;
  LBAFormat LBAF0;
  LBAFormat formatInUse;

  void ParseIdNsData(const std::vector<uint8_t>& data);
  static LBAFormat ParseLBAF(uint32_t lbaf);
};
