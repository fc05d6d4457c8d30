#include "Dev/ZOR/ZORCommon/security_protocol.h"

#include <algorithm>

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/byte_view.h"

using Protocol = SCSISecurityProtocol;

std::vector<uint8_t> Protocol::ParseSupportedProtocolIn(const uint8_t* data, size_t length) {
  const ByteView reply(data, length);
  const ByteView list = reply.Part(8, reply.Big16(6));
  return {list.begin(), list.end()};
}

Protocol::SECURITY_PROTOCOL_SPECIFIC_EFh_ATADEV_SERVER_PASSWORD Protocol::
    SECURITY_PROTOCOL_SPECIFIC_EFh_ATADEV_SERVER_PASSWORD::ParseAtaDeviceServerPasswordSecurityData(
        const uint8_t* data, size_t length) {
  const ByteView reply(data, length);
  return {reply.Bit(9, 0), reply.Bit(9, 1), reply.Bit(9, 2), reply.Bit(9, 3)};
}

bool Protocol::SECURITY_PROTOCOL_SPECIFIC_F1h_SECURITY_VU_COMMAND::Parse_SecurityProtocol(
    const uint8_t* data, size_t length) {
  return ByteView(data, length).Little32(0) != 0;
}

// The reply to "which commands do you support": signature, two version words, and a counted list.
using SupportedCommands = Protocol::SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON::SupportedCMDsData;

void SupportedCommands::Parse(const std::vector<uint8_t>& data) {
  constexpr size_t kEntries = 52, kEntrySize = 4;
  const ByteView reply(data);

  for (size_t i = 0; i < signature.size(); ++i) signature[i] = reply[i];
  version1 = reply.Little32(32);
  version2 = reply.Little32(36);
  for (size_t at : {32, 33, 36, 37}) {
    versionText += std::to_string(reply[at] >> 4) + std::to_string(reply[at] & 0x0F);
  }

  supportedCmds.clear();
  const size_t held = reply.size() > kEntries ? (reply.size() - kEntries) / kEntrySize : 0;
  const size_t count = std::min<size_t>(reply.Little32(48), held);
  for (size_t i = 0; i < count; ++i) {
    const size_t entry = kEntries + i * kEntrySize;
    supportedCmds.push_back({reply.Little16(entry), reply.Little16(entry + 2)});
  }
}

bool SupportedCommands::IsSignatureValid() const {
  return std::equal(signature.begin(), signature.end(),
                    std::begin(product::kSupportedCommandsSignature));
}

bool SupportedCommands::IsCMDSupported(uint16_t firstCode, uint16_t secondCode) const {
  return std::any_of(supportedCmds.begin(), supportedCmds.end(), [&](const SupportedCMD& command) {
    return command.firstCode == firstCode && command.secondCode == secondCode;
  });
}

// TCG level-0 discovery: a header, then feature descriptors to the end of the data.
namespace {

enum Feature : uint16_t {
  LOCKING = 0x0002,
  OPAL_1 = 0x0200,
  SINGLE_USER_MODE = 0x0201,
  OPAL_2 = 0x0203,
};

struct FeatureDescriptor {
  uint16_t code;
  ByteView bytes;  // from the code on
};

std::vector<FeatureDescriptor> Features(const uint8_t* data, size_t length) {
  constexpr size_t kHeader = 48, kDescriptorHeader = 4;
  const ByteView reply(data, length);
  std::vector<FeatureDescriptor> features;
  for (size_t at = kHeader; at < reply.size();) {
    const size_t size = kDescriptorHeader + reply[at + 3];
    const ByteView bytes = reply.Part(at, size);
    if (bytes.size() < size) break;
    features.push_back({bytes.Big16(0), bytes});
    at += size;
  }
  return features;
}

}  // namespace

Protocol::SECURITY_PROTOCOL_SPECIFIC_01h_TCG_OPAL
Protocol::SECURITY_PROTOCOL_SPECIFIC_01h_TCG_OPAL::ParseLevel_0_Discovery(const uint8_t* data,
                                                                          size_t length) {
  SECURITY_PROTOCOL_SPECIFIC_01h_TCG_OPAL opal;
  for (const auto& [code, feature] : Features(data, length)) {
    if (code == OPAL_2) opal.BaseComID = feature.Big16(4);
    if (code == LOCKING) {
      opal.LockingSupported = feature.Bit(4, 0);
      opal.LockingEnabled = feature.Bit(4, 1);
      opal.Locked = feature.Bit(4, 2);
      opal.MBREnabled = feature.Bit(4, 4);
      opal.MBRDone = feature.Bit(4, 5);
    }
  }
  return opal;
}

Protocol::SECURITY_PROTOCOL_SPECIFIC_01h_EDRIVE
Protocol::SECURITY_PROTOCOL_SPECIFIC_01h_EDRIVE::ParseLevel_0_Discovery(const uint8_t* data,
                                                                        size_t length) {
  SECURITY_PROTOCOL_SPECIFIC_01h_EDRIVE drive;
  for (const auto& [code, feature] : Features(data, length)) {
    if (code == LOCKING && !feature.Bit(4, 1)) break;
    if (code == SINGLE_USER_MODE) {
      drive.EDriveEnabled = feature.Bit(8, 0) || feature.Bit(8, 1);
      break;
    }
  }
  return drive;
}

uint16_t Protocol::SECURITY_PROTOCOL_SPECIFIC_01h_BASECOMID::ParseLevel_0_Discovery(
    const uint8_t* data, size_t length) {
  uint16_t comId = 0;
  for (const auto& [code, feature] : Features(data, length)) {
    if (code == OPAL_1 || code == OPAL_2) comId = feature.Big16(4);
  }
  return comId;
}
