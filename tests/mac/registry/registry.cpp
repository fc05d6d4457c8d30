// The tree of the default machine: what hangs where, and what can be asked of it.
#include "mac/registry.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "Dev/Foun/ProductData/drives.h"
#include "mac/disks.h"
#include "mac/disks/arrivals.h"
#include "mac/machine/pulse.h"
#include "tests/support/macctl.h"

using namespace testing;
using mac::control::TestMachine;

namespace {

// Checks the registry of a simulated machine through the calls a disk program would make:
// matching, walking up and down the tree, and reading or searching properties. Most tests look up
// an entry by BSD name or class, then change the machine with Macctl and ask again through the
// same handle or a fresh lookup. Handles outlive the devices they stand for, so answers before and
// after a detach are compared. The last two tests cover a database that cannot be read and faults
// that are set on purpose.
mac::io_service_t Disk(const std::string& name) {
  return mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(name));
}

// Classes from the entry up to the top, and how a device monitor sees it: by first children only.
std::vector<std::string> Upward(mac::io_object_t entry) {
  std::vector<std::string> classes;
  for (; entry; entry = mac::IORegistryEntryGetParentEntry(entry)) {
    classes.push_back(mac::IOObjectGetClass(entry));
  }
  return classes;
}

// Follows one path, starting with the entry itself, and never tries a second child. An entry that
// hangs behind an earlier sibling is therefore not reached, and the walk ends with false when the
// children run out.
bool FirstChildrenReach(mac::io_object_t entry, const std::string& className) {
  while (entry && !mac::IOObjectConformsTo(entry, className)) {
    entry = mac::IORegistryEntryGetChildEntry(entry);
  }
  return bool(entry);
}

// Keeps the order in which the iterator yields the entries, since callers compare it with the
// order of the tree.
std::vector<std::string> Names(const mac::Value& matching) {
  std::vector<std::string> names;
  mac::io_iterator_t found;
  EXPECT_EQ(mac::IOServiceGetMatchingServices(matching, found), mac::kIOReturnSuccess);
  while (auto entry = mac::IOIteratorNext(found)) {
    names.push_back(mac::IORegistryEntryCreateCFProperty(entry, "BSD Name").asString());
  }
  return names;
}

// The class expected between the SCSI storage classes and the USB nub for disk3 and disk4; disk7
// has the general IOSCSIPeripheralDeviceType00 in that place.
const std::string kUsbDriver = "com_orvenda_driver_Talveron";

}  // namespace

TEST(Registry, EveryDriveHangsInItsPlace) {
  TestMachine machine;
  Macctl("attach sd-slot");
  // The chains are put together from shared pieces, listed from the disk upward as Upward returns
  // them.
  const std::vector<std::string> scsi = {"IOBlockStorageDriver", "IOBlockStorageServices"};
  const std::vector<std::string> usb = {"IOSCSIPeripheralDeviceNub", "IOUSBHostInterface",
                                        "IOUSBHostDevice"};
  struct Case {
    std::string disk;
    std::vector<std::string> chain;
  };
  auto join = [](std::initializer_list<std::vector<std::string>> parts) {
    std::vector<std::string> whole;
    for (const auto& part : parts) whole.insert(whole.end(), part.begin(), part.end());
    return whole;
  };
  const std::vector<std::string> nvme = {"IOMedia", "IOBlockStorageDriver",
                                         "IONVMeBlockStorageDevice", "IONVMeController",
                                         "IOPCIDevice"};
  const std::vector<std::string> top = {"IOPlatformExpertDevice"};
  // The cases differ in how a drive is attached. For example, disk4 has the chain of disk3 with a
  // hub before the controller, and disk6 has one more PCI device than disk0. The snapshot
  // disk1s5s1 climbs through its volume and container to the partition that stores them, and from
  // there to the NVMe drive.
  const Case cases[] = {
      {"disk0", join({nvme, top})},
      {"disk2",
       {"IOMedia", "IOBlockStorageDriver", "IOAHCIBlockStorageDevice", "IOAHCIController",
        "IOPCIDevice", "IOPlatformExpertDevice"}},
      {"disk3", join({{"IOMedia"}, scsi, {kUsbDriver}, usb, {"AppleUSBXHCI"}, top})},
      {"disk4",
       join({{"IOMedia"}, scsi, {kUsbDriver}, usb, {"AppleUSB30Hub", "AppleUSBXHCI"}, top})},
      {"disk6", join({nvme, {"IOPCIDevice"}, top})},
      {"disk7",
       join({{"IOMedia"}, scsi, {"IOSCSIPeripheralDeviceType00"}, usb, {"AppleUSBXHCI"}, top})},
      {"disk10", join({{"IOMedia"}, scsi, {"IOSDHostController", "IOPCIDevice"}, top})},
      {"disk1s5s1", join({{"AppleAPFSSnapshot", "AppleAPFSVolume", "AppleAPFSMedia",
                           "AppleAPFSContainerScheme", "IOMedia", "IOGUIDPartitionScheme"},
                          nvme,
                          top})},
  };
  for (const Case& one : cases) EXPECT_EQ(Upward(Disk(one.disk)), one.chain) << one.disk;

  // The walk starts at the parent, so the driver has to be found through first children and not
  // merely exist somewhere below.
  auto thunderbolt = mac::IORegistryEntryGetParentEntry(
      mac::IOServiceGetMatchingService(mac::IOServiceMatching("com_orvenda_driverX_Talveron")));
  EXPECT_TRUE(FirstChildrenReach(thunderbolt, "com_orvenda_driverX_Talveron"));
  auto portable = mac::IOServiceGetMatchingService(mac::IOServiceMatching("IOUSBHostDevice"));
  EXPECT_TRUE(FirstChildrenReach(portable, kUsbDriver));
}

TEST(Registry, PropertiesAreSearchedUpAndDown) {
  TestMachine machine;
  auto portable = Disk("disk3");
  // With both flags the search starts at the disk and goes on through its ancestors, so properties
  // of the USB device and interface are found from the media entry.
  auto up = [&](const char* key) {
    return mac::IORegistryEntrySearchCFProperty(
        portable, key, mac::kIORegistryIterateRecursively | mac::kIORegistryIterateParents);
  };
  EXPECT_EQ(up("Physical Interconnect Location").asString(), "External");
  EXPECT_EQ(up("USB Product Name").asString(), product::IdentityOf("usb-sata").usbProduct);
  EXPECT_EQ(up("bInterfaceProtocol").asInt(), 98);
  // Without flags only the entry itself is asked, and the vendor number belongs to an ancestor.
  EXPECT_FALSE(mac::IORegistryEntrySearchCFProperty(portable, "idVendor").exists());

  // This drive's speed is told by another entry with its serial number.
  const mac::Value serial = up("USB Serial Number");
  EXPECT_FALSE(up("Device Speed").exists());
  // The speed is not on the disk's own path, so the serial number read above serves as a second
  // key to find the entry that knows it.
  auto told = mac::IOServiceGetMatchingService(
      mac::Value::dictionary({{"IOProviderClass", "IOUSBDevice"}, {"USB Serial Number", serial}}));
  EXPECT_EQ(mac::IORegistryEntryCreateCFProperty(told, "Device Speed").asInt(), 3);

  auto controller = mac::IOServiceGetMatchingService(mac::IOServiceMatching("IONVMeController"));
  // Without the parents flag a recursive search goes down, here from the controller to the media
  // below it.
  EXPECT_EQ(mac::IORegistryEntrySearchCFProperty(controller, "BSD Name",
                                                 mac::kIORegistryIterateRecursively)
                .asString(),
            "disk0");

  auto platform =
      mac::IOServiceGetMatchingService(mac::IOServiceMatching("IOPlatformExpertDevice"));
  // The handle was fetched before the change, so the new model shows that properties are read
  // afresh through it.
  Macctl("set platform.model Another9,9");
  // The value carries its closing zero byte: 10 characters and the zero make 11. The length must
  // be given, since a string made from the literal alone would stop before the zero.
  EXPECT_EQ(mac::IORegistryEntryCreateCFProperty(platform, "model").asString(),
            std::string("Another9,9\0", 11));
  // Switching trim off leaves the property in place with Unmap false, whereas none below removes
  // the property altogether.
  Macctl("set trim 0");
  EXPECT_FALSE(
      mac::IORegistryEntryCreateCFProperty(Disk("disk5"), "IOStorageFeatures")["Unmap"].asBool());
  Macctl("property disk5 IOStorageFeatures none");
  EXPECT_FALSE(mac::IORegistryEntryCreateCFProperty(Disk("disk5"), "IOStorageFeatures").exists());
}

TEST(Registry, MatchingTakesWholeNamesAndAllKeys) {
  TestMachine machine;
  // The name must match as a whole, so the partitions of disk4 are not in the answer.
  EXPECT_THAT(Names(mac::IOBSDNameMatching("disk4")), ElementsAre("disk4"));
  EXPECT_THAT(Names(mac::IOServiceMatching("AppleAPFSMedia")),
              ElementsAre("disk5", "disk5s1", "disk5s2", "disk5s3", "disk1", "disk1s1", "disk1s2",
                          "disk1s3", "disk1s4", "disk1s5", "disk1s5s1", "disk1s6"))
      << "subclasses too, in tree order";
  // All keys have to hold at once: the unit selects disk3 and its partitions, and Whole leaves out
  // disk3 itself.
  EXPECT_THAT(Names(mac::Value::dictionary(
                  {{"IOProviderClass", "IOMedia"}, {"BSD Unit", 3}, {"Whole", false}})),
              ElementsAre("disk3s1"));

  const mac::Value device = mac::IORegistryEntrySearchCFProperty(Disk("disk3"), "idProduct",
                                                                 mac::kIORegistryIterateParents);
  // A key that holds an array is met when one of its members fits. The 1 adds no device, so the
  // product number read from the drive gives a single match.
  EXPECT_EQ(Names(mac::Value::dictionary({{"IOProviderClass", "IOUSBHostDevice"},
                                          {"idProductArray", mac::Value::array({1, device})}}))
                .size(),
            1u);

  mac::io_iterator_t found;
  // Finding nothing is a success with a null iterator, while an empty dictionary is a bad
  // argument.
  EXPECT_EQ(mac::IOServiceGetMatchingServices(mac::IOServiceMatching("Nothing"), found),
            mac::kIOReturnSuccess);
  EXPECT_FALSE(found);
  EXPECT_EQ(mac::IOServiceGetMatchingServices({}, found), mac::kIOReturnBadArgument);
  // A leaf differs from an empty match: its child iterator is valid and simply has nothing to
  // give.
  mac::io_iterator_t none = mac::IORegistryEntryGetChildIterator(Disk("disk3s1"));
  EXPECT_TRUE(none);
  EXPECT_FALSE(mac::IOIteratorNext(none));
}

TEST(Registry, TerminatedEntriesStillAnswer) {
  TestMachine machine({"usb-sata"});
  auto device = mac::IOServiceGetMatchingService(mac::IOServiceMatching("IOUSBHostDevice"));
  const std::uint64_t id = mac::IORegistryEntryGetRegistryEntryID(device);
  EXPECT_NE(id & 0xFFFFFFFF, 0u);
  // The override marks this entry, so that its properties can be told from those of a later
  // arrival of the same drive.
  Macctl("property usb-sata/IOUSBHostDevice bcdDevice 777");
  const mac::Value before = mac::IORegistryEntryCreateCFProperties(device);
  EXPECT_EQ(before["bcdDevice"].asInt(), 777);
  Macctl("detach usb-sata");

  // After the detach the handle has left the tree and has no neighbours, but it still knows its
  // class and the properties it had last. Searches by its id find nothing.
  EXPECT_FALSE(mac::IORegistryEntryInPlane(device));
  EXPECT_FALSE(mac::IORegistryEntryGetParentEntry(device));
  EXPECT_FALSE(mac::IORegistryEntryGetChildEntry(device));
  EXPECT_TRUE(mac::IOObjectConformsTo(device, "IOUSBHostDevice"));
  EXPECT_EQ(mac::IORegistryEntryCreateCFProperties(device), before);
  EXPECT_EQ(mac::disks::DriveOf(id), "");
  EXPECT_FALSE(mac::IOServiceGetMatchingService(mac::IORegistryEntryIDMatching(id)));

  Macctl("attach usb-sata");
  auto again = mac::IOServiceGetMatchingService(mac::IOServiceMatching("IOUSBHostDevice"));
  // The returning drive is a new entry with a higher id, and the override went away with the old
  // one.
  EXPECT_GT(mac::IORegistryEntryGetRegistryEntryID(again), id);
  EXPECT_NE(mac::IORegistryEntryCreateCFProperty(again, "bcdDevice").asInt(), 777);
}

TEST(Registry, AMachineThatCannotBeReadShowsNothing) {
  // The process id keeps test runs that go on side by side out of each other's folder.
  const std::string folder = "/tmp/unreadable-" + std::to_string(getpid());
  std::filesystem::create_directories(folder + "/log");
  // 4096 bytes of plain text stand where the database should be, so the file exists and has a size
  // but cannot be opened as one.
  std::ofstream(folder + "/machine.db") << std::string(4096, 'x');
  mac::machine::WritePulse(folder + "/clock");
  // There is no TestMachine here; the variable points the calls below at the prepared folder, so
  // it is set after the files are written. Lookups then answer as if there were no devices, a
  // registration returns an error, and a write throws.
  setenv("MAC_MACHINE", folder.c_str(), 1);
  EXPECT_FALSE(mac::IOServiceGetMatchingService(mac::IOServiceMatching("IOMedia")));
  EXPECT_FALSE(mac::IORegistryEntryInPlane(Disk("disk0")));
  EXPECT_TRUE(mac::getmntinfo().empty());
  EXPECT_FALSE(mac::DADiskCreateFromBSDName(mac::DASessionCreate(), "disk0"));
  // There is no result to check; it is enough that registering without a machine returns.
  mac::DARegisterDiskAppearedCallback(mac::DASessionCreate(), {}, {});
  mac::io_iterator_t found;
  EXPECT_EQ(mac::IOServiceAddMatchingNotification(mac::IONotificationPortCreate(),
                                                  mac::kIOPublishNotification,
                                                  mac::IOServiceMatching("IOMedia"), {}, found),
            mac::kIOReturnError);
  EXPECT_THROW(mac::machine::Set("a", 1), std::runtime_error);
  std::filesystem::remove_all(folder);
}

TEST(Registry, FaultsHitTheClassThatTheyName) {
  TestMachine machine({"sata"});
  // Fetched before the faults are set, so that this lookup cannot use one up.
  auto disk = Disk("disk2");
  mac::io_iterator_t found;
  // Sets one fault for each kind of call. Each is spent by the first matching call on an IOMedia
  // entry below, so the order of the expectations matters.
  for (const char* point : {"matching", "match", "children", "parent", "id", "properties"}) {
    Macctl(std::string("fault registry.") + point + " IOMedia");
  }
  // A call for another class neither fails nor spends the fault, which then hits the IOMedia call
  // that follows.
  EXPECT_TRUE(mac::IOServiceMatching("IOResources").exists());
  EXPECT_FALSE(mac::IOServiceMatching("IOMedia").exists());
  // The matching fault is spent, so this second call gives a real dictionary, which is needed to
  // reach the fault in the search itself.
  const mac::Value media = mac::IOServiceMatching("IOMedia");
  EXPECT_EQ(mac::IOServiceGetMatchingServices(media, found), mac::kIOReturnError);
  EXPECT_FALSE(mac::IORegistryEntryGetChildIterator(disk));
  EXPECT_FALSE(mac::IORegistryEntryGetParentEntry(disk));
  EXPECT_EQ(mac::IORegistryEntryGetRegistryEntryID(disk), 0u);
  EXPECT_FALSE(mac::IORegistryEntryCreateCFProperties(disk).exists());
  EXPECT_NE(mac::IORegistryEntryGetRegistryEntryID(disk), 0u) << "one hit each";

  Macctl("detach sata");
  // Has to be set before the drive is attached, because it takes effect during the arrival: the
  // drive comes without its interface entry.
  Macctl("fault arrival.interface usb-sata");
  Macctl("attach usb-sata");
  EXPECT_FALSE(mac::IOServiceGetMatchingService(mac::IOServiceMatching("IOUSBHostInterface")));
}
