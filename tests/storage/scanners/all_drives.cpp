// Scans of the whole machine.

#include <dlfcn.h>

#include <future>
#include <map>

#include "mac/clock.h"
#include "tests/storage/scanners/scan.h"
#include "tests/support/log_records.h"

using namespace std::chrono_literals;
using testing::Contains;
using testing::IsEmpty;
using testing::UnorderedElementsAreArray;

namespace {

// The default machine's drives. Other parts of the system read these texts.
const std::map<std::string, const char*> kDrives = {
    {"sata", R"(1 2 entry_id:0,disk_num:2,smart_if_id:<sata IOAHCIBlockStorageDevice>, )"
             R"({"DEV_PATH":"entry_id:0,disk_num:2,smart_if_id:<sata IOAHCIBlockStorageDevice>,",)"
             R"("DEV_TYPE":"SATA","PHY_DRV_NUM":2,"PT_TYPE":1,"VER":1})"},
    {"system",
     R"(2 0 entry_id:0,disk_num:0,smart_if_id:<system IONVMeBlockStorageDevice>, )"
     R"({"BDF_BUS":17,"BDF_DEV":3,"BDF_FUN":1,)"
     R"("CTRL_PATH":"entry_id:0,disk_num:0,smart_if_id:<system IONVMeBlockStorageDevice>,",)"
     R"("DEV_TYPE":"NVMe","DRIVER":6,"NS_NOS":[0],"PD_PATHS":["PhysicalDrive0"],)"
     R"("PHY_DRV_NUM":0,"PT":2,"VER":1})"},
    {"thunderbolt",
     R"(2 6 entry_id:<thunderbolt com_orvenda_driverX_Talveron>,product_name:ven_f1d6&dev_1002,)"
     R"(disk_num:6,smart_if_id:<thunderbolt IONVMeBlockStorageDevice>, )"
     R"({"BDF_BUS":5,"BDF_DEV":1,"BDF_FUN":0,"CTRL_PATH":)"
     R"("entry_id:<thunderbolt com_orvenda_driverX_Talveron>,product_name:ven_f1d6&dev_1002,)"
     R"(disk_num:6,smart_if_id:<thunderbolt IONVMeBlockStorageDevice>,",)"
     R"("DEV_TYPE":"NVMe","DRIVER":2,"NS_NOS":[6],"PD_PATHS":["PhysicalDrive6"],)"
     R"("PHY_DRV_NUM":6,"PT":2,"VER":1})"},
    {"usb-sata",
     R"(4 3 parent_id:<usb-sata IOUSBHostDevice>,entry_id:<usb-sata com_orvenda_driver_Talveron>,)"
     R"(disk_num:3,product_name:ven_orvenda&prod_rira {"DEV_PATH":")"
     R"(parent_id:<usb-sata IOUSBHostDevice>,entry_id:<usb-sata com_orvenda_driver_Talveron>,)"
     R"(disk_num:3","DEV_TYPE":"USB_SATA","PHY_DRV_NUM":3,"PT_TYPE":1,)"
     R"("SDC_UFD_CTRL_TYPE":0,"VER":1})"},
    {"usb-nvme",
     R"(5 4 parent_id:<usb-nvme IOUSBHostDevice>,entry_id:<usb-nvme com_orvenda_driver_Talveron>,)"
     R"(disk_num:4,product_name:ven_orvenda&prod_rira {"DEV_PATH":")"
     R"(parent_id:<usb-nvme IOUSBHostDevice>,entry_id:<usb-nvme com_orvenda_driver_Talveron>,)"
     R"(disk_num:4","DEV_TYPE":"USB_NVMe","PHY_DRV_NUM":4,"PT_TYPE":3,)"
     R"("SDC_UFD_CTRL_TYPE":0,"VER":1})"},
    {"sd-express",
     R"(9 9 parent_id:<sd-express IOUSBHostDevice>,entry_id:<sd-express com_orvenda_driver_Talveron>,)"
     R"(disk_num:9,product_name:ven_realtek&prod_sdcard {"DEV_PATH":")"
     R"(parent_id:<sd-express IOUSBHostDevice>,entry_id:<sd-express com_orvenda_driver_Talveron>,)"
     R"(disk_num:9","DEV_TYPE":"USB_SDXC_NVMe","PHY_DRV_NUM":9,"PT_TYPE":5,)"
     R"("SDC_UFD_CTRL_TYPE":0,"VER":1})"},
    {"sd-card",
     R"(6 7 /dev/rdisk7 {"DEV_PATH":"/dev/rdisk7","DEV_TYPE":"SDC_GENERIC","PHY_DRV_NUM":-1,)"
     R"("PT_TYPE":4,"SDC_UFD_CTRL_TYPE":176,"VER":1})"},
    {"flash",
     R"(7 8 /dev/rdisk8 {"DEV_PATH":"/dev/rdisk8","DEV_TYPE":"UFD_GENERIC","PHY_DRV_NUM":-1,)"
     R"("PT_TYPE":4,"SDC_UFD_CTRL_TYPE":179,"VER":1})"},
};
// Keys of kDrives for the drives that are listed even when the desktop application has not been
// started; tests that leave it out expect exactly these three.
const std::vector<std::string> kInternal = {"system", "sata", "thunderbolt"};

// Their texts with the present registry ids.
std::vector<std::string> Expected(const std::vector<std::string>& drives) {
  // The ids are looked up in the registry at the moment of the call, so the result is a snapshot:
  // texts made before a relink no longer fit the machine after it. A name that is not a key of
  // kDrives makes at() throw.
  std::vector<std::string> texts;
  // The table leaves out the line end that closes each entry's detail in a real scan, so it is
  // added here.
  for (const auto& drive : drives) texts.push_back(WithIds(kDrives.at(drive)) + "\n");
  return texts;
}

// Sets what the scanners read from the bus, and lets their waits pass quickly.
void Prepare() {
  // This gives the system drive its place on the bus: 17:3:1 comes back as BDF_BUS 17, BDF_DEV 3
  // and BDF_FUN 1 in its expected text.
  control::Run({"property", "system/IOPCIDevice", "pcidebug", "\"17:3:1\""});
  control::SetClockSpeed(4);
}

}  // namespace

// Two scans with the same manager, with a relink of two drives between them. The second one passes
// only if the manager reads the registry afresh and keeps no ids from the first.
TEST(AllDrives, AreListedAlsoAfterARelink) {
  const control::TestMachine machine;
  Prepare();
  StartDesktopApplication();
  const auto manager = ReadyManager();
  const std::vector<std::string> all = {"system",      "sata",    "usb-sata", "usb-nvme",
                                        "thunderbolt", "sd-card", "flash",    "sd-express"};
  // This has to be worked out before the relinks, because afterwards the old ids can no longer be
  // looked up.
  const auto before = Expected(all);
  EXPECT_THAT(Scan(*manager), UnorderedElementsAreArray(before));

  Macctl("relink usb-sata");
  Macctl("relink thunderbolt");
  // The relinked drives get time to settle before their new ids are read and the second scan
  // starts.
  mac::Sleep(2s);
  const auto after = Expected(all);
  // Without this check the test could pass for nothing: had the relinks left the ids as they were,
  // a scan that repeats stale ids would match too.
  EXPECT_NE(after, before);
  EXPECT_THAT(Scan(*manager), UnorderedElementsAreArray(after));
}

// The machine is the default one, with its USB drives, card and flash drive attached; only the
// call that starts the desktop application is missing, and the scan must then give the internal
// drives alone.
TEST(AllDrives, UsbIsLeftAloneWithoutTheDesktopApplication) {
  const control::TestMachine machine;
  Prepare();
  EXPECT_THAT(Scan(*ReadyManager()), UnorderedElementsAreArray(Expected(kInternal)));
}

// The scan waits for this drive's disk when it is pulled.
TEST(AllDrives, PulledDriveCostsOnlyItsOwnEntry) {
  // The system drive is not named here, yet it is there and is expected in the result below.
  const control::TestMachine machine({"sata", "usb-sata", "usb-nvme"});
  Prepare();
  StartDesktopApplication();
  // The drive is detached first so that the fault is in place before it arrives again. After the
  // attach its USB device is present, but its disk never appears.
  Macctl("detach usb-sata");
  Macctl("fault arrival.disk usb-sata seconds=never");
  Macctl("attach usb-sata");
  // The scan below blocks this thread, so the pull has to come from another one. With
  // std::launch::async it surely runs at the same time; a deferred task would start only at
  // wait(), after the scan that it is meant to release.
  const auto pull = std::async(std::launch::async, [] {
    mac::Sleep(8s);
    Macctl("detach usb-sata");
  });
  const auto drives = Scan(*ReadyManager());
  // The detach must be over before the machine is looked at again, since Expected() reads the
  // registry.
  pull.wait();
  // The USB drive next to the pulled one must still be listed, although the scan was held up by
  // its neighbour.
  EXPECT_THAT(drives, UnorderedElementsAreArray(Expected({"system", "sata", "usb-nvme"})));
  EXPECT_THAT(LogRecords(), Contains("4 SILUX getBsdUnit: Failed to find service in "
                                     "kIOServicePlane in USBDevScannerMac"));
}

// A drive without a SMART service is a drive all the same.
TEST(AllDrives, OneWithoutSmartIsListed) {
  const control::TestMachine machine;
  Prepare();
  const auto manager = ReadyManager();
  // With this one property gone the SATA entry must not change at all: its smart_if_id still holds
  // the registry id, because Device Characteristics is still there to go by.
  control::Run({"property", "sata/IOAHCIBlockStorageDevice", "SMART Capable", "none"});
  EXPECT_THAT(Scan(*manager), UnorderedElementsAreArray(Expected(kInternal)));  // by its features
  // Now the second sign is gone too, and only then does smart_if_id become 0. For the NVMe drive,
  // removing its single property is enough.
  control::Run({"property", "sata/IOAHCIBlockStorageDevice", "Device Characteristics", "none"});
  control::Run({"property", "system/IONVMeBlockStorageDevice", "NVMe SMART Capable", "none"});
  const auto drives = Scan(*manager);
  // Only the beginning is compared: type, disk number and a path with 0 in place of the id. The
  // drives themselves must stay in the list.
  EXPECT_THAT(drives, Contains(testing::StartsWith("1 2 entry_id:0,disk_num:2,smart_if_id:0, {")));
  EXPECT_THAT(drives, Contains(testing::StartsWith("2 0 entry_id:0,disk_num:0,smart_if_id:0, {")));
}

// The real plug-ins leave the process, and their transfer layers with them.
TEST(PlugIns, LastManagerTakesThemOut) {
  const control::TestMachine machine;
  // Names the libraries that are in the process right now. RTLD_NOLOAD gives a handle only for a
  // library that is already loaded, so asking does not bring one in.
  const auto loaded = [&] {
    std::vector<std::string> names;
    for (const char* name : {"SILA10", "SILN10", "SILU10", "SILAX", "SILNX", "SILUX"}) {
      void* module = dlopen(LibraryFile(name).c_str(), RTLD_LAZY | RTLD_NOLOAD);
      if (module == nullptr) continue;
      names.push_back(name);
      // A successful dlopen counts as one more user even with RTLD_NOLOAD. Unless it is given
      // back, this check would itself keep the library loaded and the last expectation could not
      // hold.
      dlclose(module);
    }
    return names;
  };
  // Two managers share the plug-ins. The first to unload gets ZOR_FAILED and all six libraries
  // stay; the second can still scan, and only its own UnloadAll succeeds and empties the process.
  auto first = ReadyManager(), second = ReadyManager();
  Scan(*first);
  EXPECT_EQ(first->UnloadAll(), ZOR_FAILED);
  EXPECT_EQ(loaded().size(), 6u);
  // Three drives, as in kInternal, because the desktop application is not running here.
  EXPECT_THAT(Scan(*second), testing::SizeIs(3));
  EXPECT_EQ(second->UnloadAll(), ZOR_OK);
  EXPECT_THAT(loaded(), IsEmpty());
}
