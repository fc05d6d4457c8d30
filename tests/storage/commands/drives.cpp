// The main commands of each family against its modelled drive.

#include <gmock/gmock.h>

#include "Dev/ZOR/ZORCommands/bridge_identify.h"
#include "Dev/ZOR/ZORCommands/bridge_log_page.h"
#include "Dev/ZOR/ZORCommands/nvme_firmware.h"
#include "Dev/ZOR/ZORCommands/nvme_identify_device.h"
#include "Dev/ZOR/ZORCommands/nvme_log_page.h"
#include "Dev/ZOR/ZORCommands/nvme_security.h"
#include "Dev/ZOR/ZORCommands/nvme_smart_table.h"
#include "Dev/ZOR/ZORCommands/scsi_inquiry.h"
#include "Dev/ZOR/ZORCommands/translated_inquiry.h"
#include "Dev/ZOR/ZORCommands/translated_security.h"
#include "expect.h"
#include "tests/support/firmware_image.h"
#include "tests/support/log_records.h"
#include "tests/support/transfers.h"

namespace {

// Runs the command classes against modelled drives, so that commands, replies and faults pass
// through the whole path rather than a queue of prepared answers. Each test first declares a
// ServiceOn naming its devices, and keeps it for the whole test. Macctl then sets up a drive,
// injects faults or detaches it, and PathOf supplies the path to open. Most command classes
// receive a Clone of the opened transfer, which leaves the original usable for the next one. The
// last test uses a FakeDrive instead, because it checks the log texts of chosen failures.
TEST(Drives, NvmeBehindABridge) {
  const ServiceOn mac({"usb-nvme"});
  Macctl("drive usb-nvme temperature=41 serial=SN42");
  const auto drive = Scsi(AtaDevIndexDetail::PT_SNT, PathOf("usb-nvme", kUsbDriver));

  NVMeIdentifyCtrlData controller;
  SNTIdentify(drive->Clone()).GetCtrlData(controller);
  // The serial number keeps its padding. Comparing five characters, the space included, shows that
  // SN42 isn't followed by anything else.
  EXPECT_EQ(controller.SerialNumber.substr(0, 5), "SN42 ");
  // This call takes a path instead of a transfer and reports failure by its result rather than by
  // an exception. It is asked again after the drive is detached.
  EXPECT_TRUE(SNTIdentify::TryGetCtrlData(drive->GetDevPath().c_str()));

  NVMeSmartHealthAttrSetter table;
  SNTGetLogPage log(drive->Clone());
  table.SetNVMeSmartAttribute(log.GetSmartAndHealthInfo(true), table.rows);
  EXPECT_EQ(table.temperature, 41);
  EXPECT_EQ(table.health, NVMeSmartHealthAttrSetter::GOOD);
  EXPECT_EQ(log.GetExtendedSmartInfo().at(2).raw, (Bytes{41, 0, 0, 0}));

  // The match picks out the second of the three log page commands, the one that fetches the data.
  // The next two failures come from elsewhere: an NVMe status of type 0, code 2, and then a lost
  // drive. The caller sees an empty table in each case.
  Macctl("fault drive.scsi usb-nvme key=5 asc=0x2C match=EB5A81");
  EXPECT_TRUE(log.GetSmartAndHealthInfo(true).empty());
  Macctl("fault drive.nvme usb-nvme type=0 code=2");
  EXPECT_TRUE(log.GetSmartAndHealthInfo(true).empty());
  Macctl("detach usb-nvme");
  EXPECT_TRUE(log.GetSmartAndHealthInfo(true).empty());
  EXPECT_FALSE(SNTIdentify::TryGetCtrlData(drive->GetDevPath().c_str()));
}

// A busy drive refuses without a word of why, and leaves the buffer as it was.
TEST(Drives, BusyDriveHasNotAnswered) {
  const ServiceOn mac({"usb-nvme"});
  const std::string path = PathOf("usb-nvme", kUsbDriver);
  const auto drive = Scsi(AtaDevIndexDetail::PT_SNT, path);
  // Status 8 is the SCSI busy status. It has to be repeated for every command, since all the
  // questions below must meet it.
  Macctl("fault drive.scsi usb-nvme status=8 times=always");

  SNTIdentify identify(drive->Clone());
  NVMeIdentifyCtrlData controller;
  NVMeIdentifyNsData nameSpace;
  std::string version;
  uint32_t rbuf = 0;
  // With neither sense data nor a changed buffer there is nothing to accept, so these three throw
  // kind 1. The calls after them report the same refusal by false or by an empty table.
  EXPECT_EQ(KindThrown([&] { identify.GetCtrlData(controller); }), 1);
  EXPECT_EQ(KindThrown([&] { identify.GetNsData(nameSpace); }), 1);
  EXPECT_EQ(KindThrown([&] { identify.GetBBVersion(version); }), 1);
  EXPECT_FALSE(identify.GetRBuf(rbuf));
  EXPECT_FALSE(SNTIdentify::TryGetCtrlData(path.c_str()));
  EXPECT_TRUE(SNTGetLogPage(drive->Clone()).GetSmartAndHealthInfo(true).empty());

  // The plain SCSI class opens the drive by its path and reports the same busy status as kind 6.
  SCSIInquiryDevice device(path.c_str());
  EXPECT_EQ(KindThrown([&] { device.Inquiry(); }), 6);
  EXPECT_EQ(KindThrown([&] { device.InquirySupportedVPD(); }), 6);
}

TEST(Drives, NvmeCardInAReader) {
  const ServiceOn mac({"sd-express"});
  Macctl("drive sd-express temperature=41 serial=SN42");
  const auto drive = Tunnel(PathOf("sd-express", kUsbDriver));

  NVMeIdentifyDevice device(drive->Clone());
  device.IdentifyController();
  device.IdentifyNamespace(1);
  EXPECT_EQ(device.controller.SerialNumber.substr(0, 5), "SN42 ");
  EXPECT_EQ(device.nameSpace.NCAP, 250069680u);

  NVMeSmartHealthAttrSetter table;
  table.SetNVMeSmartAttribute(NVMeGetLogPage(drive->Clone()).GetSmartAndHealthInfo(true),
                              table.rows);
  EXPECT_EQ(table.temperature, 41);

  // The challenge goes out before the answer is fetched, through two separate clones. What links
  // them is therefore the state of the drive, not of a transfer object. The comparison with 512
  // zeros shows only that some answer was filled in.
  NVMeSecuritySend(drive->Clone()).SendAuthCommand(Bytes(512, 7), 3);
  EXPECT_NE(NVMeSecurityReceive(drive->Clone()).GetAuthCommandResp(3), Bytes(512));
}

TEST(Drives, CardTakesFirmware) {
  const ServiceOn mac({"sd-express"});
  const Bytes image = FirmwareImage("NEWFIRM1", 8192);

  const auto drive = Tunnel(PathOf("sd-express", kUsbDriver));
  // Nothing has been downloaded yet, so activation must fail. This also shows that the success
  // further down depends on the download.
  EXPECT_EQ(KindThrown([&] { NVMeFwActivateSDXC(drive->Clone()).ActivateFW(1); }), 1);
  // The 8192-byte image goes in two pieces of 4096. The offset is given in bytes and also picks
  // the start of the piece within the image.
  for (uint32_t at : {0, 4096}) {
    NVMeFwDownload(drive->Clone()).DownloadFWImg(4096, at, &image[at]);
  }
  NVMeFwActivateSDXC(drive->Clone()).ActivateFW(1);
  // The controller is identified after activation, so the revision is read back from the drive.
  // The two adjacent literals below join into one string, NEWFIRM100.
  NVMeIdentifyDevice device(drive->Clone());
  device.IdentifyController();
  EXPECT_EQ(device.controller.FirmwareRevision,
            "NEWFIRM1"
            "00")
      << "as the maker's cards show it";
}

TEST(Drives, TranslatedProof) {
  const ServiceOn mac({"system", "thunderbolt"});
  for (const std::string& path : {PathOf("system"), PathOf("thunderbolt", kThunderboltDriver)}) {
    const auto drive = Translated(path);
    SNTSecurityProtocolOut(drive->Clone()).SendAuthPayload(Bytes(512, 7).data(), 512);
    Bytes answer(512);
    // This class takes the transfer by reference, unlike the sending class above, which is handed
    // a clone.
    SNTSecurityProtocolIn in(*drive);
    in.GetAuthResponse(answer.data(), 512);
    EXPECT_NE(answer, Bytes(512)) << path;
    // Reading the answer uses it up, so a second read without a new challenge throws kind 1.
    EXPECT_EQ(KindThrown([&] { in.GetAuthResponse(answer.data(), 512); }), 1)
        << path << ": an answer is given once";
  }
}

TEST(Drives, PlainScsi) {
  const ServiceOn mac({"usb-sata"});
  Macctl("drive usb-sata product=Portable");
  const std::string path = PathOf("usb-sata", kUsbDriver);
  SCSIInquiryDevice device(path.c_str());
  device.Inquiry();
  EXPECT_EQ(device.productIdentification, "Portable");

  // A refused page is an empty one. Any other refusal is a failure, and so is a lost drive.
  const auto refuse = [] { Macctl("fault drive.scsi usb-sata key=5 asc=0x20"); };
  refuse();
  // Key 5 on the list of pages isn't an error: the list stays empty and the serial number is then
  // an empty string, with no exception.
  device.InquirySupportedVPD();
  EXPECT_TRUE(device.supportedVPDPages.empty());
  device.InquiryUnitSerialNumber();
  EXPECT_EQ(device.unitSerialNumber, "");
  refuse();
  // The same refusal of the standard inquiry does throw, because that one isn't optional. Reading
  // the capacity behaves likewise.
  EXPECT_EQ(KindThrown([&] { device.Inquiry(); }), 6);
  EXPECT_EQ(KindThrown([&] { SCSIReadCapacity(path.c_str()).ReadCapacity(); }), 6);
  Macctl("detach usb-sata");
  EXPECT_EQ(KindThrown([&] { device.InquirySupportedVPD(); }), 6);
  // The name read at the start survives the later failures.
  EXPECT_EQ(device.productIdentification, "Portable");
}

TEST(Drives, FailuresAreLoggedWithTheirTexts) {
  const ServiceOn mac({"sd-express"});
  FakeDrive drive;
  drive.respond = [](const FakeCommand&) { return FakeAnswer{.completion = Refusal(0, 11)}; };
  // KindThrown serves here only to swallow the exception. What counts is the record each failure
  // leaves.
  KindThrown([&] { NVMeIdentifyDevice(drive.Nvme()).IdentifyNamespace(1); });
  NVMeSelfTestInfo info;
  KindThrown([&] { NVMeGetLogPage(drive.Nvme()).GetDeviceSelfTestInfo(info); });
  drive.respond = [](const FakeCommand&) {
    return FakeAnswer{.result = 13, .sense = {0x70, 0, 5}};
  };
  // The same call as before now fails in the transfer instead of in the completion, which produces
  // a different text.
  KindThrown([&] { NVMeGetLogPage(drive.Nvme()).GetDeviceSelfTestInfo(info); });
  KindThrown([&] { NVMeSecurityReceive(drive.Nvme()).GetAuthCommandResp(3); });
  KindThrown([&] { SNTSecurityProtocolOut(drive.Snt()).SetMaxPower(1); });
  // ElementsAre demands exactly these records in this order. The texts must match to the letter,
  // spelling and spacing included. The response code 112 in the last one is 0x70 in decimal.
  EXPECT_THAT(
      LogRecords(),
      testing::ElementsAre(
          "4 ZORCommands IdentifyNamespace: Not GenenericStatus, SCT: 0, SCC: 11, SCG: 11",
          "4 NVMe GetDeviceSelfTestInfo: Not GenenericStatus SCT[0] SCG[11] SCC[11]",
          "4 ZORCommands GetDeviceSelfTestInfo: Failed to send command GetLogPage - Self-Test for "
          "NVMe",
          "4 ZORCommands _DoSecurityReceive: Security Send dataIn failed, err [13]",
          "4 ZORCommands _SendTalveronCMD_Send: Status is not ok, sense key: 5response code:112"));
}

}  // namespace
