// What the transfers send, and how they hand on what drives answer.

#include <gmock/gmock.h>

#include <cstring>

#include "Dev/ZOR/ZORCommon/nvme_records.h"
#include "Dev/ZOR/ZORCommon/scsi_sense.h"
#include "tests/support/firmware_image.h"
#include "tests/support/log_records.h"
#include "tests/support/transfers.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

const AtaInput_H2D kIdentify = {.size = AtaInput_H2D::SHORT_COMMAND, .count = 1, .command = 0xEC};

TEST(AtaPassThrough, BlocksCarryTheTaskFile) {
  const ServiceOn mac({"usb-sata"});
  const auto ata = Ata(PathOf("usb-sata", kUsbDriver));
  AtaInput_H2D in = {AtaInput_H2D::SHORT_COMMAND, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 0x40, 0x2F};
  AtaOutput_D2H out;
  Bytes data(512);
  ata->Non_Data(out, in, 1);
  ata->PIO_DataIn(out, in, nullptr, 0, 1);  // without a buffer there is no data phase
  ata->PIO_DataOut(out, in, data.data(), data.size(), 1);
  in.size = AtaInput_H2D::EXTENDED_COMMAND;
  ata->PIO_DataIn(out, in, data.data(), data.size(), 0);
  ata->DMA_DataIn(out, in, data.data(), data.size(), 1);
  ata->DMA_DataOut(out, in, data.data(), data.size(), 1);
  EXPECT_THAT(SentTo("usb-sata"),
              ElementsAre("85062000010002000300040005402F00",  //
                          "85062000010002000300040005402F00", "850A2600010002000300040005402F00",
                          "85092E06010702080309040A05402F00", "850D2E06010702080309040A05402F00",
                          "850D2606010702080309040A05402F00"));
}

TEST(AtaPassThrough, TellsTheDrivesErrorFromTheBridgesRefusal) {
  const ServiceOn mac({"usb-sata"});
  const auto ata = Ata(PathOf("usb-sata", kUsbDriver));
  const struct {
    std::vector<std::string> fault;
    int result;
    int status;
    int error;
  } cases[] = {
      {{"drive.ata", "usb-sata", "error=0x40"}, 1, 0x41, 0x40},
      {{"drive.scsi", "usb-sata", "sense=none"}, 1, 0x40, 0},
      {{"drive.scsi", "usb-sata", "key=1", "asc=0"}, 1, 0x40, 0},
      {{"drive.scsi", "usb-sata", "key=5", "asc=0x20"}, 3, 0, 0},
      {{"drive.scsi", "usb-sata", "status=8"}, 3, 0, 0},
  };
  for (const auto& c : cases) {
    Fault(c.fault);
    AtaOutput_D2H out;
    Bytes data(512);
    EXPECT_EQ(ata->PIO_DataIn(out, kIdentify, data.data(), data.size(), 5), c.result) << c.fault[2];
    EXPECT_EQ(out.status, c.status) << c.fault[2];
    EXPECT_EQ(out.error, c.error) << c.fault[2];
  }
}

TEST(AtaPassThrough, ReachesInternalDrivesOnlyByTheSystemsService) {
  const ServiceOn mac({"sata"});
  const std::string path = PathOf("sata");
  const auto read = [](const std::string& path, AtaOutput_D2H& out) {
    Bytes data(512);
    return Ata(path)->PIO_DataIn(out, kIdentify, data.data(), data.size(), 5);
  };
  AtaOutput_D2H out;
  EXPECT_EQ(read(path, out), 1);
  EXPECT_EQ(out.status & 0xC1, AtaOutput_D2H::DRDY);
  Macctl("fault drive.ata sata error=0x04");
  EXPECT_EQ(read(path, out), 1);
  EXPECT_EQ(out.status & AtaOutput_D2H::ERR, AtaOutput_D2H::ERR);
  EXPECT_EQ(out.error, AtaOutput_D2H::ABRT);

  const size_t sent = SentTo("sata").size();
  EXPECT_EQ(read(path.substr(0, path.find("smart_if_id:")), out), 3);
  Macctl("set rawInternal false");
  EXPECT_EQ(read(path, out), 3);
  EXPECT_EQ(SentTo("sata").size(), sent);
}

TEST(AtaPassThrough, MissingDiskIsOneStatedRecord) {
  const ServiceOn mac({"usb-sata"});
  const auto ata = Ata(PathOf("usb-sata", kUsbDriver));
  Macctl("detach usb-sata");
  AtaOutput_D2H out;
  Bytes data(512);
  EXPECT_EQ(ata->PIO_DataIn(out, kIdentify, data.data(), data.size(), 5), 3);
  EXPECT_EQ(ata->DMA_DataIn(out, kIdentify, data.data(), data.size(), 5), 7);
  EXPECT_THAT(LogRecords(), ElementsAre("4 SILUX Open: Failed to open the device",
                                        "4 SILUX PIO_DataIn: SPT Exception : SendSCSIcmd failed",
                                        "4 SILUX Open: Failed to open the device",
                                        "4 SILUX DMA_DataIn: SPT Exception : SendSCSIcmd failed"));
}

TEST(ScsiPassThrough, SenseOfTheLastCompletedCommand) {
  const ServiceOn mac({"usb-sata"});
  const std::string path = PathOf("usb-sata", kUsbDriver);
  const struct {
    AtaDevIndexDetail::ePT kind;
    int refused;
  } cases[] = {{AtaDevIndexDetail::PT_SAT, 13}, {AtaDevIndexDetail::PT_SNT, 1}};
  for (const auto& c : cases) {
    const auto scsi = Scsi(c.kind, path);
    const auto key = [](IScsiXfer& transfer) {
      const auto* sense = static_cast<const uint8_t*>(transfer.GetSenseData());
      return SCSICommandBase::_ParseSense(sense, IScsiXfer::kSenseLength).senseKey;
    };
    unsigned char unknown[16] = {0xC0};
    unsigned char inquiry[6] = {0x12, 0, 0, 0, 96};
    Bytes data(96);
    EXPECT_EQ(scsi->NonData(unknown, sizeof unknown, 5), c.refused);
    EXPECT_EQ(key(*scsi), ParsedSense::ILLEGAL_REQUEST);
    EXPECT_NE(scsi->NonData(unknown, 8, 5), 1) << "no such length, says the driver";
    EXPECT_EQ(key(*scsi), ParsedSense::ILLEGAL_REQUEST);
    EXPECT_EQ(key(*Owned<IScsiXfer>(scsi->Clone())), ParsedSense::NO_SENSE);
    EXPECT_EQ(scsi->DataIn(inquiry, sizeof inquiry, data, 5), 1);
    EXPECT_EQ(key(*scsi), ParsedSense::NO_SENSE);
  }
}

TEST(ScsiPassThrough, UnusablePathsAndBlocksSendNothing) {
  const ServiceOn mac({"usb-sata"});
  const std::string good = PathOf("usb-sata", kUsbDriver);
  const std::string disk = good.substr(good.find("disk_num:"));
  const struct {
    std::string path;
    unsigned long length;
    int sat, snt, sntNonData;
  } cases[] = {
      {"entry_id:0," + disk, 6, 7, 13, 2},  //
      {"entry_id:x," + disk, 6, 7, 7, 2},
      {disk, 6, 7, 7, 2},  // no other number of the path will do
      {good.substr(0, good.find(',')) + ",disk_num:99", 6, 7, 7, 2},
      {good, 17, 3, 3, 3},
      {good, 256 + 6, 3, 3, 3},
  };
  for (const auto& c : cases) {
    unsigned char cdb[300] = {0x12, 0, 0, 0, 96};
    Bytes data(96);
    const auto sat = Scsi(AtaDevIndexDetail::PT_SAT, c.path);
    const auto snt = Scsi(AtaDevIndexDetail::PT_SNT, c.path);
    EXPECT_EQ(sat->DataIn(cdb, c.length, data, 5), c.sat) << c.path;
    EXPECT_EQ(sat->NonData(cdb, c.length, 5), c.sat) << c.path;
    EXPECT_EQ(snt->DataIn(cdb, c.length, data, 5), c.snt) << c.path;
    EXPECT_EQ(snt->NonData(cdb, c.length, 5), c.sntNonData) << c.path;
  }
  EXPECT_THAT(SentTo("usb-sata"), IsEmpty());
}

TEST(CardReaderTunnel, DriveAnswersInTheCompletion) {
  const ServiceOn mac({"sd-express"});
  const auto tunnel = Tunnel(PathOf("sd-express", kUsbDriver));
  EXPECT_TRUE(tunnel->IsThirdPartyVUCSupport());

  INVMeXfer::NVMeSQE unknown{{0x7F}};
  INVMeXfer::NVMeCQE completion;
  ASSERT_EQ(tunnel->SendAdminCmd_NonData(&completion, &unknown, 5), 1);
  EXPECT_EQ(NVMeCQE().MakeCQE(completion.dwords).SCG, 1u);

  const auto sent = SentTo("sd-express");
  EXPECT_THAT(sent, Contains("E40010F8000001000000000000000000"));
  EXPECT_EQ(Tunnel("entry_id:0,disk_num:2")->SendAdminCmd_NonData(&completion, &unknown, 5), 3);
  EXPECT_EQ(SentTo("sd-express"), sent);
}

TEST(CardReaderTunnel, OtherBridgesHaveNone) {
  const ServiceOn mac({"usb-nvme"});
  EXPECT_FALSE(Tunnel(PathOf("usb-nvme", kUsbDriver))->IsThirdPartyVUCSupport());
}

TEST(SystemsNvmeDriver, FirmwareIsInUseAfterTheReset) {
  const ServiceOn mac({"system2"});
  const auto image = FirmwareImage("NEWFIRM1", 8192);
  const unsigned char* bytes = image.data();

  const auto drive = Translated(PathOf("system2"));
  EXPECT_EQ(drive->InboxActivateFW(1, 15), 13) << "nothing to activate";
  EXPECT_EQ(drive->InboxDownloadFW(4094, 0, bytes, 4094, 15), 3) << "no whole dwords";
  EXPECT_EQ(drive->InboxDownloadFW(4096, 0, bytes, 4096, 15), 1);
  EXPECT_EQ(drive->InboxDownloadFW(4096, 4096, bytes + 4096, 4096, 15), 1);
  EXPECT_EQ(drive->InboxActivateFW(1, 15), 1);

  const auto revision = [](ISNTXfer& drive) {
    ISNTXfer::FWSlotData slots;
    EXPECT_EQ(drive.InboxGetFWInfo(&slots, sizeof slots, 15), 1);
    EXPECT_EQ(slots.activeSlot, 1);
    EXPECT_EQ(slots.count, 1);
    return std::string(slots.revisions[0], 8);
  };
  EXPECT_NE(revision(*drive), "NEWFIRM1");
  Macctl("relink system2");
  control::AdvanceClock(std::chrono::seconds(2));
  const auto after = Translated(PathOf("system2"));
  EXPECT_EQ(revision(*after), "NEWFIRM1");

  Bytes controller(4096);
  EXPECT_EQ(after->ExecuteStorageQueryProperty(ISNTXfer::IDENTIFY_CONTROLLER, controller.data(),
                                               controller.size(), 0),
            1);
  EXPECT_EQ(std::string(&controller[64], &controller[72]), "NEWFIRM1");
}

TEST(SystemsNvmeDriver, NothingIsDoneThatWasNotSent) {
  const ServiceOn mac({});
  const std::string path = PathOf("system");
  Macctl("set rawInternal false");
  for (const std::string& unreachable : {path, path.substr(0, path.find("smart_if_id:"))}) {
    const auto drive = Translated(unreachable);
    ISNTXfer::FWSlotData slots;
    Bytes data(512), dump;
    SNTOutput_D2H out;
    const unsigned char inquiry[6] = {0x12, 0, 0, 0, 96};
    EXPECT_EQ(drive->InboxGetFWInfo(&slots, sizeof slots, 15), 3);
    EXPECT_EQ(drive->InboxDownloadFW(512, 0, data.data(), 512, 15), 3);
    EXPECT_EQ(drive->InboxActivateFW(1, 15), 3);
    EXPECT_EQ(drive->ExecuteStorageQueryProperty(ISNTXfer::SMART_HEALTH_LOG, data.data(), 512, 0),
              3);
    EXPECT_EQ(drive->ExtractTelemHostInitDump(dump), 3);
    EXPECT_EQ(drive->DataIn(out, {inquiry, sizeof inquiry}, data.data(), 96, 15), 3);
  }
}

}  // namespace
