// What the host record says of the modelled Mac.

#include <gmock/gmock.h>

#include "tests/logic/sysinfo/host.h"
#include "tests/support/log_records.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Keeps the order of the record, because ElementsAre compares place by place.
std::vector<std::string> SlotTypes(const SysInfo& host) {
  std::vector<std::string> types;
  for (const SYSTEMSLOT_INFO& slot : host.systemSlots) types.push_back(slot.slotType);
  return types;
}

// "status, size, form factor, serial number".
std::vector<std::string> MemorySlots(const SysInfo& host) {
  std::vector<std::string> slots;
  for (const MEMORYSLOT_INFO& slot : host.memorySlots)
    slots.push_back(slot.status + ", " + slot.size + ", " + slot.formFactor + ", " +
                    slot.serialNumber);
  return slots;
}

}  // namespace

TEST(HostRecord, TellsWhatTheMachineIs) {
  const Host mac;
  // The reference is to the manager's own record, so mac has to outlive it, and a later update
  // shows through it.
  const SysInfo& host = mac.Record();

  EXPECT_EQ(host.processor.name, "Example CPU @ 2.60GHz");
  // Clocks are told in GHz with three decimals, whatever the processor's name says: 2.60GHz
  // becomes "2.600 GHz".
  EXPECT_EQ(host.processor.currentClockSpeed, "2.600 GHz");
  EXPECT_EQ(host.processor.frequency, "2.600 GHz");
  EXPECT_EQ(host.processor.externalClock, "0.100 GHz");
  EXPECT_EQ(host.processor.processorType, "x86-64");
  EXPECT_EQ(host.processor.dataWidth, 64);
  EXPECT_EQ(host.processor.coreCount, 6);

  EXPECT_EQ(host.desktop.resolution, "2560x1440");
  EXPECT_EQ(host.desktop.colorDepth, "24-bit");
  EXPECT_EQ(host.desktop.refreshRate, "60.000000 Hz");
  ASSERT_EQ(host.displays.size(), 1u);
  EXPECT_EQ(host.displays[0].memorySize, "1536.000 MB");
  EXPECT_EQ(host.displays[0].kind, "Internal");

  ASSERT_EQ(host.networks.size(), 1u);
  EXPECT_EQ(host.networks[0].name, "en0");
  EXPECT_EQ(host.networks[0].description, "IEEE80211");
  EXPECT_EQ(host.networks[0].macAddress, "02:00:00:00:00:01");
  EXPECT_THAT(host.networks[0].ipAddresses, ElementsAre("192.0.2.10"));
  EXPECT_THAT(host.networks[0].subnetMasks, ElementsAre("255.255.255.0"));
  EXPECT_THAT(host.networks[0].gateways, ElementsAre("192.0.2.1"));
  EXPECT_THAT(host.networks[0].dnsServers, ElementsAre("192.0.2.53"));
  EXPECT_EQ(host.networks[0].dhcpServer, "192.0.2.1");

  ASSERT_EQ(host.caches.size(), 1u);
  EXPECT_EQ(host.caches[0].name, "Performance Cache Level 0");
  // In bytes and without a unit: 12 * 1024 * 1024 = 12582912, which is 12 MB.
  EXPECT_EQ(host.caches[0].l3Size, "12582912");

  ASSERT_EQ(host.usbControllers.size(), 2u);
  EXPECT_EQ(host.usbControllers[0].name, "Model USB Controller USB 3.1");
  EXPECT_EQ(host.usbControllers[1].name, "Model USB Controller USB 2.0");

  EXPECT_EQ(host.computer.computerName, "Model Mac");
  EXPECT_EQ(host.computer.userName, mac::NSUserName());
  EXPECT_EQ(host.dmi.systemManufacturer, "Example Computer");
  EXPECT_EQ(host.dmi.systemProduct, "ModelMac1,1");
  EXPECT_EQ(host.dmi.serialNumber, "MODELMAC0001");
  EXPECT_EQ(host.systemType, 0);

  // Another update's business.
  EXPECT_EQ(host.os.name + host.motherboard.manufacturer + host.memory.physicalTotal, "");
}

TEST(HostRecord, SlotsAndFirmwareOfAnIntelMachineComeFromTheDumper) {
  const Host mac;
  // In the order of their numbers, which stand in one locator or the other.
  Set("dmi.memory", R"([{"Locator": "DIMM slot 10", "Size": "8 GB", "Serial Number": "c"},
                        {"Locator": "DIMM", "Bank Locator": "BANK 2", "Size": "4 GB",
                         "Form Factor": "DIMM", "Serial Number": "b"},
                        {"Locator": "Slot1", "Bank Locator": "BANK 7",
                         "Size": "No Module Installed", "Serial Number": "a"}])");
  const SysInfo& host = mac.Record();
  // The numbers 10, 2 and 1 come out as 1, 2, 10, so they are compared as numbers; as text, "10"
  // would come before "2". The locator's number goes before the bank's: "Slot1" in "BANK 7" counts
  // as 1, while "DIMM" has no number and takes the 2 of its bank. A slot without a module stays in
  // the list with 0MB and an empty status.
  EXPECT_THAT(MemorySlots(host),
              ElementsAre(", 0MB, , ", "In Use, 4 GB, DIMM, b", "In Use, 8 GB, , c"));
  EXPECT_THAT(SlotTypes(host), ElementsAre("x4 PCI Express 3"));
  EXPECT_EQ(host.dmi.biosVendor, "Example Firmware");
}

TEST(HostRecord, WithoutTheDumperTheProfilersCardsStay) {
  const Host mac;
  // The fault has to stand before the first update, since Record reads everything anew when it is
  // called.
  Macctl("fault process.launch dmidecode times=always");
  const SysInfo& host = mac.Record();
  // With the dumper the list held "x4 PCI Express 3" instead of this card, so its slots replace
  // the profiler's and aren't added to them. Memory slots and firmware have no such second source
  // on this machine and stay empty.
  EXPECT_THAT(SlotTypes(host), ElementsAre("Ethernet Controller"));
  EXPECT_EQ(host.systemSlots[0].currentUsage, "N/A");
  EXPECT_TRUE(host.memorySlots.empty());
  EXPECT_EQ(host.dmi.biosVersion, "");
}

TEST(HostRecord, OfOtherProcessorsTheProfilerTells) {
  const Host mac;
  // The modelled processor is "GenuineIntel" unless a test sets another vendor. This has to be set
  // before the update, which chooses its sources by it.
  Set("machdep.cpu.vendor", "Example");
  Set("memory.slots", R"([{"Size": "8 GB", "Type": "DDR4", "Serial Number": "a"},
                          {"Size": "Empty", "Type": "Empty"}])");
  const SysInfo& host = mac.Record();
  EXPECT_EQ(host.dmi.biosVendor, "Example Computer");
  EXPECT_EQ(host.dmi.biosVersion, "1.0");
  EXPECT_THAT(SlotTypes(host), ElementsAre("Ethernet Controller"));
  // A module without a form factor gets "N/A", but an empty slot gets empty texts and 0MB.
  EXPECT_THAT(MemorySlots(host), ElementsAre("In Use, 8 GB, N/A, a", ", 0MB, , "));

  Set("memory.slots", "[]");  // soldered: one line for all of it
  // The line has the whole 16 GB of the machine and no serial number. The two slots of the update
  // before must be gone.
  EXPECT_THAT(MemorySlots(mac.Record()), ElementsAre("In Use, 16 GB, N/A, "));
}

TEST(HostRecord, AProgramThatHangsOrIsMissingCostsWhatItWouldTell) {
  const Host mac({"usb-nvme"});
  // With a vendor other than Intel's, memory slots and firmware are asked of the profiler, so its
  // hanging can be seen in them.
  Set("machdep.cpu.vendor", "Example");
  Macctl("fault program SPMemoryDataType seconds=never");
  // This one hangs each time it is asked, so that a second question would hang too and be counted
  // below.
  Macctl("fault program SPUSBDataType seconds=never times=always");
  Macctl("fault program.missing /usr/sbin/ipconfig times=always");
  // The waits for the hanging programs run on the modelled clock; at a hundred times the speed
  // they don't hold up the test.
  control::SetClockSpeed(100);
  const SysInfo& host = mac.Record();
  EXPECT_TRUE(host.memorySlots.empty());
  EXPECT_TRUE(host.usbControllers.empty());
  // The missing program costs the network its DHCP server alone; its name is still there. The call
  // to at throws, and so fails the test, if the list is empty.
  EXPECT_EQ(host.networks.at(0).dhcpServer, "");
  EXPECT_EQ(host.networks.at(0).name, "en0");
  EXPECT_EQ(host.systemSlots.size(), 1u);
  EXPECT_EQ(host.dmi.biosVersion, "1.0");
  // Counts the starts whose first argument is the USB report; each comparison adds 0 or 1.
  size_t questions = 0;
  for (const auto& start : control::Records("start"))
    questions += start["arguments"][0].asString() == "SPUSBDataType";
  EXPECT_EQ(questions, 1u) << "one that hangs isn't asked for the next report";

  // Nobody waits for the ports any longer.
  USBProperties link;
  mac->GetUSBToCtrlInfo(&link, std::stoi(DiskOf("usb-nvme").substr(4)));
  // The same 2 as for this drive when no program hangs, so the protocol doesn't rest on the
  // profiler's report.
  EXPECT_EQ(link.UsbProtocol, 2);
}

TEST(HostRecord, BusesWhoseReportIsOddlyMade) {
  const Host mac;
  // Replaces the program's output and then updates, so each call gives the buses of its own report
  // and none of an earlier one.
  const auto names = [&](const std::string& report) {
    Fault({"program", "SPUSBDataType", "-json", "output=" + report});
    std::vector<std::string> buses;
    for (const USB_CONTROLLER& bus : mac.Record().usbControllers) buses.push_back(bus.name);
    return buses;
  };
  // An empty host_controller gives way to the Driver, and the 31 in "USB31Bus" adds "USB 3.1". The
  // second bus has a controller and no number in its name, so "H" stays as it is.
  EXPECT_THAT(
      names(R"({"SPUSBDataType": [{"_name": "USB31Bus", "host_controller": "", "Driver": "D"},
                                          {"_name": "Bus", "host_controller": "H"}]})"),
      ElementsAre("D USB 3.1", "H"));
  // One is no JSON at all; the other is valid, but has a number where a bus should be. Both leave
  // the list empty, and the update still comes to its end.
  for (const char* report : {"no JSON", R"({"SPUSBDataType": [7]})"}) {
    EXPECT_THAT(names(report), ElementsAre()) << report;
  }
  EXPECT_THAT(LogRecords(), testing::Contains(HasSubstr("Unexpected JSON exception")));
}

TEST(HostRecord, SeveralOfAKind) {
  const Host mac({"optical"});
  // There is one sound record for all devices. The later one gives the name and the transport, but
  // its empty manufacturer doesn't wipe out "First".
  Set("audio", R"([{"id": 4, "name": "One", "manufacturer": "First", "uid": "1", "transport": 0,
                    "inputStreams": 1, "outputStreams": 0},
                   {"id": 5, "name": "Two", "manufacturer": "", "uid": "2",
                    "transport": 1970496032, "inputStreams": 0, "outputStreams": 0}])");
  // Two addresses of en0 make one network, not two, and en1 is listed although it is down.
  Set("net.addresses", R"([{"name": "en0", "up": true, "address": "192.0.2.1"},
                           {"name": "en0", "up": true, "address": "192.0.2.2"},
                           {"name": "en1", "up": false, "address": "192.0.2.3"}])");
  mac.Record();
  const SysInfo& host = mac.Record();  // what an update lists anew doesn't grow

  EXPECT_EQ(host.sound.name, "Two");
  EXPECT_EQ(host.sound.manufacturer, "First");
  EXPECT_EQ(host.sound.transport, "USB");
  EXPECT_EQ(host.sound.deviceClass, "MEDIA");

  ASSERT_EQ(host.networks.size(), 2u);
  EXPECT_EQ(host.networks[0].description, "IEEE80211");
  EXPECT_EQ(host.networks[1].description, "");

  EXPECT_EQ(host.usbControllers.size(), 2u);
  ASSERT_EQ(host.opticalDrives.size(), 1u);
  EXPECT_EQ(host.opticalDrives[0].deviceType, "DVD");
  EXPECT_EQ(host.opticalDrives[0].vendorName, "Example");
}

TEST(HostRecord, SystemBoardAndMemoryComeByThemselves) {
  const Host mac;
  Set("os.version", "14.5.1");
  Set("power.remaining", "3600");
  // Fills system, board and memory, which UpdateSysInfo leaves empty. In turn it doesn't touch the
  // processor, whose name is checked to be empty below.
  mac->UpdateSysInfoForUPPLC_NoneDevice();
  const SysInfo& host = *mac->GetSysInfo();
  // The name comes from the 14 of "14.5.1", and the service pack is the 5 after it.
  EXPECT_EQ(host.os.name, "Sonoma");
  EXPECT_EQ(host.os.version, "14.5.1");
  EXPECT_EQ(host.os.servicePack, "5");
  EXPECT_EQ(host.os.architecture, "64-Bit");
  EXPECT_EQ(host.os.localeCode, 1033u);
  EXPECT_EQ(host.os.osType, "Darwin");

  EXPECT_EQ(host.motherboard.manufacturer, "Example Computer");
  EXPECT_EQ(host.motherboard.version, "Board 1.0");
  EXPECT_EQ(host.motherboard.productName, "Model Mac");
  EXPECT_EQ(host.motherboard.cpuVendor, "GenuineIntel");

  EXPECT_EQ(host.memory.physicalTotal, "16.000 GB");
  EXPECT_EQ(host.memory.physicalAvailable, "6.000 GB");
  // With 6 of 16 GB available, 10 / 16 is 62.5 percent, and the fraction is dropped.
  EXPECT_EQ(host.memory.physicalLoad, 62);
  EXPECT_EQ(host.memory.swapUsed, "1.000 GB");
  EXPECT_EQ(host.memory.swapLoad, 50);
  EXPECT_NE(host.memory.virtualTotal, "");

  EXPECT_EQ(mac->GetSysInfoForUPPLC_NonDevice()->os.name, "Sonoma");
  EXPECT_EQ(host.processor.name, "");

  // With no swap at all there is nothing to divide by: the load is 0 and the amount "N/A".
  Set("memory.swap", R"({"total": 0, "available": 0})");
  Set("machdep.cpu.vendor", "Example");
  mac->UpdateSysInfoForUPPLC_NoneDevice();
  // The reference taken before the second update is still good, since the record is refilled in
  // place.
  EXPECT_EQ(host.memory.swapUsed, "N/A");
  EXPECT_EQ(host.memory.swapLoad, 0);
  EXPECT_EQ(host.motherboard.version, "1.0");
  // The type is read after a full update. It is 1 with this vendor, where the Intel machine of the
  // first test had 0.
  EXPECT_EQ(mac.Record().systemType, 1);
}
