/*
 * Checks how the ATA, USB and NVMe index details turn into JSON text and back: one object is
 * filled and written out, a second parses the text, and the getters show what survived. Where a
 * test needs a text that an object would not write, it parses hand-written JSON instead. A text
 * that is turned down must leave the parsing object as it was.
 */
#include "Dev/ZOR/ZORCommon/index_detail.h"

#include <gtest/gtest.h>

#include "mac/control/control.h"

namespace {

TEST(IndexDetail, AtaAndUsbTexts) {
  AtaDevIndexDetail ata;
  ata.SetPT(AtaDevIndexDetail::PT_SNT);
  ata.SetIsRIRA(true);
  ata.SetPhysicalDriveNum(4);
  ata.SetDevPath("entry_id:7,disk_num:4");
  // RIRA was set to true but has no key in the text, which is why the copy parsed below reports
  // false.
  EXPECT_EQ(ata.ToStr(),
            "{\"DEV_PATH\":\"entry_id:7,disk_num:4\",\"DEV_TYPE\":\"USB_NVMe\",\"PHY_DRV_NUM\":4,"
            "\"PT_TYPE\":3,\"VER\":1}\n");

  AtaDevIndexDetail read;
  ASSERT_TRUE(read.Parse(ata.ToStr()));
  EXPECT_EQ(read.GetPT(), AtaDevIndexDetail::PT_SNT);
  EXPECT_EQ(read.GetDevPath(), "entry_id:7,disk_num:4");
  EXPECT_FALSE(read.GetIsRIRA());

  UsbDevIndexDetail card;
  card.SetDevType(UsbDevIndexDetail::DEV_SD_CARD);
  card.SetPT(UsbDevIndexDetail::PT_RAW_DISK);
  card.SetSDC_UFDCtrlType(static_cast<UsbDevIndexDetail::eSDC_UFD_CtrlType>(0xB0));
  UsbDevIndexDetail readCard;
  ASSERT_TRUE(readCard.Parse(card.ToStr()));
  EXPECT_EQ(readCard.GetPT(), UsbDevIndexDetail::PT_RAW_DISK);
  EXPECT_EQ(readCard.GetSDC_UFDCtrlType(), 0xB0);

  // Only the device type changes here: the text of a removable drive can be written, but Parse
  // does not take it.
  card.SetDevType(UsbDevIndexDetail::DEV_REMOVABLE);
  EXPECT_FALSE(readCard.Parse(card.ToStr()));
}

TEST(IndexDetail, PassThroughKinds) {
  const struct {
    // The number in the text, then what each class makes of it. Both know 1 and 3, only ATA knows
    // 2, only USB 4 and 5. An unknown number reads as 0 and does not make Parse fail.
    int written, ata, usb;
  } cases[] = {{1, 1, 1}, {2, 2, 0}, {3, 3, 3}, {4, 0, 4}, {5, 0, 5}, {6, 0, 0}, {-1, 0, 0}};
  for (const auto& c : cases) {
    const std::string text =
        R"({"DEV_TYPE":"USB_SATA","VER":1,"PT_TYPE":)" + std::to_string(c.written) + "}";
    AtaDevIndexDetail ata;
    UsbDevIndexDetail usb;
    ASSERT_TRUE(ata.Parse(text) && usb.Parse(text));
    EXPECT_EQ(ata.GetPT(), c.ata) << c.written;
    EXPECT_EQ(usb.GetPT(), c.usb) << c.written;
  }
}

TEST(IndexDetail, RejectedTextChangesNothing) {
  UsbDevIndexDetail detail;
  detail.SetPhysicalDriveNum(4);
  EXPECT_FALSE(detail.Parse("no JSON"));
  EXPECT_FALSE(detail.Parse(R"({"DEV_TYPE":"USB_SATA","VER":2,"PHY_DRV_NUM":9})"));
  // A path of the wrong type throws instead of returning false. The 9 before it is valid, so the 4
  // found afterwards shows that it was not taken over.
  EXPECT_ANY_THROW(
      detail.Parse(R"({"DEV_TYPE":"USB_SATA","VER":1,"PHY_DRV_NUM":9,"DEV_PATH":[]})"));
  EXPECT_EQ(detail.GetPhysicalDriveNum(), 4);
}

TEST(IndexDetail, Nvme) {
  const mac::control::TestMachine machine;
  DEVICE_BDF controller;
  controller.bus = 3;
  controller.driveNumber = 4;
  const std::string path = "entry_id:0,disk_num:4,";
  // One more than the size, to take the terminating zero along.
  controller.controlPath.assign(path.c_str(), path.c_str() + path.size() + 1);
  controller.namespaces = {4};
  controller.physicalDrives = {{'P', '4', '\0'}};
  controller.driver = NVME_DRIVER_SYSTEM;
  controller.passThrough = NVME_PT_TRANSLATED;

  NVMeDevIndexDetail detail;
  ASSERT_EQ(detail.Parse(NVMeDevIndexDetail(controller).ToStr().c_str()), 1);
  EXPECT_EQ(detail.GetDeviceName(), path);
  // The text does not carry the driver, so the value set above is lost, while the pass-through
  // type comes back.
  EXPECT_EQ(detail.GetDriverType(), NVME_DRIVER_UNKNOWN);
  EXPECT_EQ(detail.GetPTType(), NVME_PT_TRANSLATED);
  EXPECT_STREQ(detail.GetNSPath(0), "P4");
  EXPECT_EQ(detail.GetNSPath(1), nullptr);

  // Two namespaces with one path, a version that is a string, and two texts that are no JSON
  // object.
  for (const char* bad : {R"({"DEV_TYPE":"NVMe","VER":1,"NS_NOS":[1,2],"PD_PATHS":["one"]})",
                          R"({"DEV_TYPE":"NVMe","VER":"1"})", "[]", "7"}) {
    EXPECT_EQ(detail.Parse(bad), 0) << bad;
  }
  EXPECT_EQ(detail.GetDeviceName(), path);

  // Without NS_NOS the namespaces come out as a single 0, and there is no physical drive.
  ASSERT_EQ(detail.Parse(R"({"DEV_TYPE":"USB_NVMe","VER":1,"DEV_PATH":"entry_id:7"})"), 1);
  EXPECT_STREQ(detail.GetDeviceName(), "entry_id:7");
  EXPECT_EQ(detail.GetBDF().namespaces, std::vector<int32_t>{0});
  EXPECT_EQ(detail.GetPDCount(), 0);
}

}  // namespace
