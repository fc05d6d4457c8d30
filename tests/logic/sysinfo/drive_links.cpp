// How the modelled drives are attached.

#include <gmock/gmock.h>

#include "Dev/Foun/together.h"
#include "mac/registry.h"
#include "tests/logic/sysinfo/host.h"

namespace {

// Drops the first four characters of DiskOf's result, so "disk2" would give 2. std::stoi throws if
// no digit follows them.
unsigned NumberOf(const std::string& drive) { return std::stoi(DiskOf(drive).substr(4)); }

USBProperties UsbLink(const Host& mac, const std::string& drive) {
  USBProperties link;
  mac->GetUSBToCtrlInfo(&link, NumberOf(drive));
  return link;
}

// Finds an entry by its class and returns its ID in decimal, the form in which the device paths
// below carry it.
std::string IdOf(const std::string& className) {
  const auto entry = mac::IOServiceGetMatchingService(mac::IOServiceMatching(className));
  return std::to_string(mac::IORegistryEntryGetRegistryEntryID(entry));
}

}  // namespace

TEST(UsbLink, ProtocolAndSpeeds) {
  const Host mac({"usb-sata", "usb-nvme", "flash", "sd-express"});
  // Before the first update the fastest slot of the system isn't known, though the drive itself
  // can already be asked. The loop below expects kUsb31 for the same field once UpdateSysInfo has
  // run.
  EXPECT_EQ(UsbLink(mac, "usb-sata").SystemMaxUSBSlotSpeed, kUsbUnknown);
  mac->UpdateSysInfo();
  // The columns are told apart by the checks below: speed is that of the link, port that of the
  // slot, model that of the device. They may differ, as for usb-sata, a 3.0 device in a 3.1 slot.
  const struct {
    const char* drive;
    int protocol, speed, port, model;
  } kDrives[] = {
      {"usb-sata", 2, kUsb30, kUsb31, kUsb30},  // another entry has its speed
      {"usb-nvme", 2, kUsb31, kUsb30, kUsb31},  // on a hub
      {"flash", 1, kUsb30, kUsb30, kUsb30},
      {"sd-express", 2, kUsb31, kUsb31, kUsbUnknown},
  };
  for (const auto& drive : kDrives) {
    const USBProperties link = UsbLink(mac, drive.drive);
    EXPECT_EQ(link.UsbProtocol, drive.protocol) << drive.drive;
    EXPECT_EQ(link.UsbSpeed, drive.speed) << drive.drive;
    EXPECT_EQ(link.CurrentUSBSlotSpeed, drive.port) << drive.drive;
    EXPECT_EQ(link.CurrentDeviceSpeed, drive.model) << drive.drive;
    EXPECT_EQ(link.SystemMaxUSBSlotSpeed, kUsb31) << drive.drive;
  }
}

TEST(UsbLink, EveryPortableAndFlashDriveHasItsSpeed) {
  const Host mac({"usb-sata-legacy", "morvel", "usb-nvme-finger", "zaphe", "flash"});
  for (const char* drive : {"usb-sata-legacy", "morvel", "usb-nvme-finger", "zaphe", "flash"})
    EXPECT_NE(UsbLink(mac, drive).CurrentDeviceSpeed, kUsbUnknown) << drive;
}

TEST(NvmeLink, GenerationLanesAndDriver) {
  const Host mac;
  // The path below has 0 as its entry_id, so the link has to be found through smart_if_id.
  const std::string drive = "smart_if_id:" + IdOf("IONVMeBlockStorageDevice") + ",";
  NVMeProperties link;
  mac->GetNVMeToCtrlInfo(&link, ("entry_id:0,disk_num:0," + drive).c_str());
  EXPECT_EQ(link.PCIGeneration, 3u);
  // Bandwidth is speed times lanes: 8 * 4 = 32 as it runs now, and 16 over the same four lanes
  // gives 64 at most.
  EXPECT_EQ(link.PCICurLinkSpeed, 8);
  EXPECT_EQ(link.PCICurLinkWidth, 4);
  EXPECT_EQ(link.PCICurBandWidth, 32);
  EXPECT_EQ(link.MaxPCIGeneration, 4u);
  EXPECT_EQ(link.PCIMaxLinkSpeed, 16);
  EXPECT_EQ(link.PCIMaxBandWidth, 64);
  EXPECT_EQ(link.DriverProvider, "Example");

  // No ID, zero, a word and a number that leads to no such drive must all leave the record at
  // generation 0 without throwing. Each path gets a fresh record, so nothing can remain from the
  // one before.
  for (const char* path : {"", "smart_if_id:0,", "smart_if_id:drive,", "smart_if_id:12,"}) {
    NVMeProperties none;
    mac->GetNVMeToCtrlInfo(&none, path);
    EXPECT_EQ(none.PCIGeneration, 0u) << path;
  }
}

TEST(NvmeLink, TheMakersOwnDriver) {
  const Host mac({"thunderbolt"});
  NVMeProperties link;
  // Here entry_id names the driver's own entry, and the provider is no longer the "Example" of the
  // test above. The generation is still found.
  mac->GetNVMeToCtrlInfo(&link, ("entry_id:" + IdOf(kThunderboltDriver) +
                                 ",smart_if_id:" + IdOf("IONVMeBlockStorageDevice"))
                                    .c_str());
  EXPECT_EQ(link.DriverProvider, "Orvenda");
  EXPECT_EQ(link.PCIGeneration, 3u);
}

TEST(ControllerOfADisk, IsKnownByItsPciIdentifiers) {
  const Host mac({"system", "sata"});
  // Each call fills a new record, so an empty vendorId, as for disk 99, means that nothing was
  // written.
  const auto controller = [&](unsigned disk) {
    SysInfoForUPPLC record;
    mac->UpdateSysInfoForUPPLC(&record, disk);
    return record.driverInfo;
  };
  // Hexadecimal without a prefix, padded to two digits. Nine characters hold the eight digits of a
  // 32-bit number and the closing zero.
  const auto identifier = [](unsigned number) {
    char text[9];
    snprintf(text, sizeof text, "%02x", number);
    return std::string(text);
  };
  // The bytes stand lowest first, so 0A000000 is 10, which is told as "0a" and neither as "a" nor
  // as 167772160.
  control::Run({"property", "sata/IOPCIDevice", "vendor-id", R"({"hex":"0A000000"})"});
  EXPECT_EQ(controller(0).vendorId, identifier(product::kPciVendor));
  EXPECT_EQ(controller(0).deviceId, identifier(product::kNvmeControllerDevice));
  EXPECT_NE(controller(0).driverName, "");
  EXPECT_EQ(controller(NumberOf("sata")).vendorId, "0a");
  EXPECT_EQ(controller(99).vendorId, "");
}

TEST(DriveLinks, AreToldWhileTheHostRecordIsFilled) {
  const Host mac({"system", "usb-sata", "usb-nvme"});
  USBProperties links[2];
  SysInfoForUPPLC records[2];
  const unsigned first = NumberOf("usb-sata"), second = NumberOf("usb-nvme");
  // Each call writes to a record of its own, so what they share is inside the manager.
  // SystemMaxUSBSlotSpeed isn't checked afterwards: it is unknown before an update, so its value
  // would depend on which call came first.
  RunTogether(L"TEST", {
                           [&] { mac->UpdateSysInfo(); },
                           [&] { mac->GetUSBToCtrlInfo(&links[0], first); },
                           [&] { mac->GetUSBToCtrlInfo(&links[1], second); },
                           [&] { mac->UpdateSysInfoForUPPLC(&records[0], 0); },
                           [&] { mac->UpdateSysInfoForUPPLC(&records[1], 0); },
                       });
  EXPECT_EQ(links[0].UsbSpeed, kUsb30);
  EXPECT_EQ(links[1].UsbSpeed, kUsb31);
  EXPECT_EQ(records[0].driverInfo.vendorId, records[1].driverInfo.vendorId);
  EXPECT_EQ(mac->GetSysInfo()->usbControllers.size(), 2u);
}

TEST(Trim, IsReadAndSwitched) {
  const Host mac;
  EXPECT_EQ(mac->ReadTrim(), 1);
  // The result 1 says that switching worked, not that trim is on. The next read gives the new
  // state.
  EXPECT_EQ(mac->SetTrim(false), 1);
  EXPECT_EQ(mac->ReadTrim(), 0);

  // Without the platform layer both calls give 0. ReadTrim gave 0 before as well, so it is
  // SetTrim, which returned 1 above, that shows the difference.
  mac->SetHOSTOPS(nullptr);
  EXPECT_EQ(mac->ReadTrim(), 0);
  EXPECT_EQ(mac->SetTrim(true), 0);
}
