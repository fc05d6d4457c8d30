#include "Dev/ZOR/ZORCommon/nvme_identify.h"

#include <algorithm>

#include "Dev/Foun/ProductData/cards.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/texts.h"

namespace {

constexpr size_t kCardCodeLength = 8;  // of the code in front of a card's name

ByteView Slice(const std::vector<uint8_t>& data, unsigned first, unsigned last) {
  if (last + 1 <= first) return ByteView(nullptr, 0);
  return ByteView(data).Part(first, size_t{last} - first + 1);
}

std::string Trimmed(std::string text) { return tp_strutils::TrimStrRight(text); }

}  // namespace

std::string NVMeIdentifyCtrlData::_ExtractString(const std::vector<uint8_t>& data, unsigned first,
                                                 unsigned last) {
  std::string text;
  for (uint8_t byte : Slice(data, first, last)) {
    if (byte >= 0x20 && byte <= 0x7E) text += static_cast<char>(byte);
  }
  return text;
}

std::string NVMeIdentifyCtrlData::_ExtractByteAsString(const std::vector<uint8_t>& data,
                                                       unsigned first, unsigned last) {
  std::string text;
  for (uint8_t byte : Slice(data, first, last)) {
    text += std::to_string(byte >> 4) + std::to_string(byte & 0x0F);
  }
  return text;
}

bool NVMeIdentifyCtrlData::_IsOrvendaSDXCWithoutGroundRule(const std::string& model) {
  return std::any_of(std::begin(product::kExpressCodes), std::end(product::kExpressCodes),
                     [&](const char* code) { return model.find(code) != std::string::npos; });
}

bool NVMeIdentifyCtrlData::_IsOrvendaSDXCWithGroundRule(const std::string& model) {
  return tp_strutils::LowerCase(model).find(product::kMakerLower) == kCardCodeLength;
}

void NVMeIdentifyCtrlData::ParseIdCtrlData(const std::vector<uint8_t>& data) {
  const ByteView id(data);

  ModelNumber = Trimmed(_ExtractString(data, 24, 63));
  SerialNumber = _ExtractString(data, 4, 23);
  FirmwareRevision = _ExtractString(data, 64, 71);
  RBufText = _ExtractByteAsString(data, 3076, 3079);

  if (ModelNumber.empty()) {
    ModelNumber = "UNKNOWN DRIVE";
    Vendor = "UNKNOWN";
  } else if (_IsOrvendaSDXCWithoutGroundRule(ModelNumber)) {
    ModelNumber = product::kExpressName;
    Vendor = product::kMakerLower;
    FirmwareRevision = Trimmed(FirmwareRevision) + "00";
  } else if (_IsOrvendaSDXCWithGroundRule(ModelNumber)) {
    ModelNumber.erase(0, kCardCodeLength);
    Vendor = product::kMakerLower;
    FirmwareRevision = Trimmed(FirmwareRevision) + "00";
  } else {
    const size_t end = ModelNumber.find_first_of(" 0123456789");
    if (end != std::string::npos && end > 0) Vendor = ModelNumber.substr(0, end);
  }

  const ByteView serial = id.Part(4, 20);
  RawSerialNumber.assign(serial.begin(), serial.end());
  EDSTT = id.Little16(316);
  NN = id.Little32(516);
  SecuritySendReceiveSupported = id.Bit(256, 0);
  FormatSupported = id.Bit(256, 1);
  FwDownloadSupported = id.Bit(256, 2);
  SelfTestSupported = id.Bit(256, 4);
  SmartPerNamespace = id.Bit(261, 0);
  APSTSupported = id.Bit(265, 0);
  DatasetManagementSupported = id.Bit(520, 2);
  FormatAllNamespaces = id.Bit(524, 0);
  SecureEraseAllNamespaces = id.Bit(524, 1);
  CryptoEraseSupported = id.Bit(524, 2);
  VendorText = Trimmed(_ExtractString(data, 3080, 3087));
  NVMeVersion = id[82] + id[81] * 0.1;
  MDTS = id[77];
  HMBSupported = id.Little32(272) != 0;

  const uint8_t granularity = id[319];  // in units of 4 KiB; FFh: any
  FwUpdateGranularityValid = NVMeVersion > 1.2 && granularity != 0;
  if (FwUpdateGranularityValid) {
    FwUpdateGranularity = (granularity == 0xFF ? 1 : granularity) * 4096u;
  }
}

void NVMeIdentifyNsData::ParseIdNsData(const std::vector<uint8_t>& data) {
  const ByteView id(data);
  NCAP = id.Little64(8);
  NLBAF = id[25];
  FPI = id[32];
  constexpr size_t kFormats = 128;
  LBAF0 = ParseLBAF(id.Little32(kFormats));
  formatInUse = ParseLBAF(id.Little32(kFormats + 4 * (id[26] & 0xF)));
}

NVMeIdentifyNsData::LBAFormat NVMeIdentifyNsData::ParseLBAF(uint32_t lbaf) {
  return {lbaf >> 24 & 3, static_cast<uint8_t>(lbaf >> 16), static_cast<uint16_t>(lbaf)};
}
