// What drives answer: sense data, security protocols, NVMe completions and identities.

#include <gmock/gmock.h>

#include <algorithm>

#include "Dev/Foun/ProductData/cards.h"
#include "Dev/Foun/ProductData/drives.h"
#include "Dev/ZOR/ZORCommon/nvme_identify.h"
#include "Dev/ZOR/ZORCommon/nvme_records.h"
#include "Dev/ZOR/ZORCommon/scsi_sense.h"
#include "Dev/ZOR/ZORCommon/security_protocol.h"

using Bytes = std::vector<uint8_t>;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(Sense, Formats) {
  const struct {
    Bytes sense;
    int format, key, asc;
    Bytes descriptors;
  } cases[] = {
      {{0xF0, 0, 5, 0, 0, 0, 0, 10, 0, 0, 0, 0, 0x24, 0}, 0x70, 5, 0x24, {}},
      {{0x72, 5, 0x24, 0, 0, 0, 0, 3, 9, 1, 2, 7}, 0x72, 5, 0x24, {9, 1, 2}},
      {{0x72, 5, 0x24, 0, 0, 0, 0, 200, 9, 1}, 0x72, 5, 0x24, {9, 1}},  // promises more than it has
      {{0x70, 0, 5}, 0x70, 5, 0, {}},                                   // cut off
      {{0x71, 0, 5, 0, 0, 0, 0, 10, 0, 0, 0, 0, 0x24, 0}, 0, 0, 0, {}},  // deferred
      {{}, 0, 0, 0, {}},
  };
  for (const auto& c : cases) {
    const ParsedSense parsed = SCSICommandBase::_ParseSense(c.sense.data(), c.sense.size());
    EXPECT_EQ(parsed.responseCode, c.format);
    EXPECT_EQ(parsed.senseKey, c.key);
    EXPECT_EQ(parsed.asc, c.asc);
    EXPECT_EQ(parsed.descriptors, c.descriptors);
  }
}

TEST(SecurityProtocol, SupportedProtocols) {
  const auto parse = [](const Bytes& reply) {
    return SCSISecurityProtocol::ParseSupportedProtocolIn(reply.data(), reply.size());
  };
  EXPECT_THAT(parse({0, 0, 0, 0, 0, 0, 0, 3, 0x00, 0x01, 0xEF, 0xFE}), ElementsAre(0, 1, 0xEF));
  EXPECT_THAT(parse({0, 0, 0, 0, 0, 0, 0xFF, 0xFF, 0x01}), ElementsAre(1));
  EXPECT_THAT(parse({0, 0, 0, 0, 0, 0, 0, 0, 1, 2}), IsEmpty());
}

// A reply of level-0 discovery: an empty header, then `features`.
Bytes Discovery(const Bytes& features) {
  Bytes reply(48);
  reply.insert(reply.end(), features.begin(), features.end());
  return reply;
}

TEST(SecurityProtocol, LevelZeroDiscovery) {
  using Opal = SCSISecurityProtocol::SECURITY_PROTOCOL_SPECIFIC_01h_TCG_OPAL;
  using EDrive = SCSISecurityProtocol::SECURITY_PROTOCOL_SPECIFIC_01h_EDRIVE;
  using ComId = SCSISecurityProtocol::SECURITY_PROTOCOL_SPECIFIC_01h_BASECOMID;

  const Bytes locking = {0x00, 0x02, 0x10, 4, 0x33, 0, 0, 0};
  const Bytes unlocked = {0x00, 0x02, 0x10, 4, 0x01, 0, 0, 0};
  const Bytes singleUser = {0x02, 0x01, 0x10, 8, 0, 0, 0, 1, 0x01, 0, 0, 0};
  const Bytes opal1 = {0x02, 0x00, 0x10, 4, 0x07, 0xFE, 0, 1};
  const Bytes opal2 = {0x02, 0x03, 0x10, 4, 0x10, 0x01, 0, 1};
  const auto joined = [](std::initializer_list<Bytes> parts) {
    Bytes all;
    for (const Bytes& part : parts) all.insert(all.end(), part.begin(), part.end());
    return Discovery(all);
  };

  const struct {
    Bytes reply;
    int opalComId, comId, eDrive;
  } cases[] = {
      {joined({}), 0xFFFF, 0, 0},
      {joined({locking, singleUser, opal1}), 0xFFFF, 0x07FE, 1},
      {joined({unlocked, singleUser, opal2}), 0x1001, 0x1001, 0},
      {joined({opal1, opal2, Bytes(100)}), 0x1001, 0x1001, 0},
      {joined({opal1, {0x02, 0x03, 0x10, 4, 0x10}}), 0xFFFF, 0x07FE, 0},  // cut off
  };
  for (const auto& c : cases) {
    const uint8_t* data = c.reply.data();
    EXPECT_EQ(Opal::ParseLevel_0_Discovery(data, c.reply.size()).BaseComID, c.opalComId);
    EXPECT_EQ(ComId::ParseLevel_0_Discovery(data, c.reply.size()), c.comId);
    EXPECT_EQ(EDrive::ParseLevel_0_Discovery(data, c.reply.size()).EDriveEnabled, c.eDrive);
  }

  const Bytes reply = joined({locking});
  const Opal state = Opal::ParseLevel_0_Discovery(reply.data(), reply.size());
  EXPECT_TRUE(state.LockingSupported && state.LockingEnabled && state.MBREnabled && state.MBRDone);
  EXPECT_FALSE(state.Locked);
}

TEST(SecurityProtocol, SupportedCommands) {
  Bytes reply(60);
  std::copy_n(product::kSupportedCommandsSignature, 32, reply.begin());
  reply[32] = 0x01, reply[33] = 0x23, reply[36] = 0x04, reply[37] = 0x5A;
  reply[48] = reply[49] = 0xFF;  // more entries than there are
  reply[52] = 1, reply[54] = 2, reply[56] = 3, reply[58] = 4;

  SCSISecurityProtocol::SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON::SupportedCMDsData data;
  data.Parse(reply);
  EXPECT_TRUE(data.IsSignatureValid());
  EXPECT_EQ(data.versionText, "012304510");
  EXPECT_EQ(data.supportedCmds.size(), 2u);
  EXPECT_TRUE(data.IsCMDSupported(1, 2) && data.IsCMDSupported(3, 4));
  EXPECT_FALSE(data.IsCMDSupported(2, 1));

  reply[31] ^= 1;
  data.Parse(reply);
  EXPECT_FALSE(data.IsSignatureValid());
}

TEST(NvmeRecords, SubmissionEntry) {
  NVMeAdminCommandSet command;
  command.OPC = 0x111;
  command.PSDT = 7;
  command.FUSE = 3;
  command.CID = 0x0203;
  command.NSID = 0xFFFFFFFF;
  command.CDW10 = 0x3FF;
  command.CDW15 = 0x15;
  Bytes expected(64);
  expected[0] = 0x11, expected[1] = 0xC0, expected[2] = 0x03, expected[3] = 0x02;
  std::fill_n(expected.begin() + 4, 4, uint8_t{0xFF});
  expected[40] = 0xFF, expected[41] = 0x03, expected[60] = 0x15;
  EXPECT_EQ(command.ToRawSQE(), expected);
}

TEST(NvmeRecords, Completion) {
  const uint32_t success[] = {7, 9, 0x00030010, 0x00010000};
  NVMeCQE cqe;
  EXPECT_TRUE(cqe.MakeCQE(success).Ok());
  EXPECT_EQ(cqe.DW0, 7u);
  EXPECT_EQ(cqe.SQID, 3);
  EXPECT_EQ(cqe.SQHD, 0x10);

  const uint32_t refusal[] = {0, 0, 0, 0x82170000};  // command specific, 0Bh
  EXPECT_FALSE(cqe.MakeCQE(refusal).Ok());
  EXPECT_EQ(cqe.DNR, 1u);
  EXPECT_EQ(cqe.SCT, 1u);
  EXPECT_EQ(cqe.SCC, 0x0Bu);
}

Bytes Identity(const std::string& model, const std::string& firmware = "REV1    ") {
  Bytes data(4096);
  std::copy(model.begin(), model.end(), data.begin() + 24);
  std::copy(firmware.begin(), firmware.end(), data.begin() + 64);
  return data;
}

TEST(NvmeIdentify, ModelAndVendor) {
  const std::string code = product::kExpressCodes[1];
  const struct {
    std::string model, name, vendor, firmware;
  } cases[] = {
      {"   ", "UNKNOWN DRIVE", "UNKNOWN", "REV1    "},
      {"Acme X1  ", "Acme X1", "Acme", "REV1    "},
      {"901 Drive", "901 Drive", "", "REV1    "},
      {"Drive", "Drive", "", "REV1    "},
      {code + " card", product::kExpressName, "orvenda", "REV100"},
      {"CODE001 Orvenda SD Express", "Orvenda SD Express", "orvenda", "REV100"},
      {"Orvenda CODE001 Orvenda", "Orvenda CODE001 Orvenda", "Orvenda", "REV1    "},
  };
  for (const auto& c : cases) {
    NVMeIdentifyCtrlData identity;
    identity.ParseIdCtrlData(Identity(c.model));
    EXPECT_EQ(identity.ModelNumber, c.name);
    EXPECT_EQ(identity.Vendor, c.vendor) << c.model;
    EXPECT_EQ(identity.FirmwareRevision, c.firmware) << c.model;
  }
}

TEST(NvmeIdentify, FirmwareGranularity) {
  const struct {
    uint8_t major, minor, units;
    uint32_t bytes;
  } cases[] = {{1, 3, 2, 8192}, {1, 2, 2, 0}, {1, 4, 0xFF, 4096}, {1, 4, 0, 0}, {2, 0, 1, 4096}};
  for (const auto& c : cases) {
    Bytes data = Identity("Drive");
    data[82] = c.major, data[81] = c.minor, data[319] = c.units;
    NVMeIdentifyCtrlData identity;
    identity.ParseIdCtrlData(data);
    EXPECT_EQ(identity.FwUpdateGranularity, c.bytes) << int{c.major} << "." << int{c.minor};
    EXPECT_EQ(identity.FwUpdateGranularityValid, c.bytes != 0);
  }
}

TEST(NvmeIdentify, ShortAnswerReadsAsZeros) {
  NVMeIdentifyCtrlData controller;
  controller.ParseIdCtrlData(Bytes(10, 'x'));
  EXPECT_EQ(controller.SerialNumber, "xxxxxx");
  EXPECT_EQ(controller.ModelNumber, "UNKNOWN DRIVE");

  Bytes data(136);
  data[8] = 0x10, data[26] = 0xF1, data[128] = 8, data[130] = 9, data[131] = 2, data[134] = 12;
  NVMeIdentifyNsData space;
  space.ParseIdNsData(data);
  EXPECT_EQ(space.NCAP, 0x10u);
  EXPECT_EQ(space.LBAF0.LBADS, 9);
  EXPECT_EQ(space.LBAF0.MS, 8);
  EXPECT_EQ(space.LBAF0.RP, 2u);
  EXPECT_EQ(space.formatInUse.LBADS, 12);
}

}  // namespace
