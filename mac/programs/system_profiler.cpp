// system_profiler: hardware, cards and memory as indented text, USB buses as JSON or property list.

#include <iostream>

#include "mac/host.h"
#include "mac/machine/machine.h"
#include "mac/programs/program.h"

namespace mac::programs {
namespace {

void PrintHardware() {
  constexpr struct {
    const char *title, *key;
  } kLines[] = {{"Model Name", "platform.product"},
                {"System Firmware Version", "platform.firmware"},
                {"Serial Number (system)", "platform.serial"},
                {"Hardware UUID", "platform.uuid"}};
  std::cout << "Hardware:\n\n    Hardware Overview:\n\n";
  for (const auto& line : kLines) {
    std::cout << "      " << line.title << ": " << machine::Setting(line.key).asString() << "\n";
  }
  std::cout << "\n";
}

// One block for each entry, with the members that it has, in this order.
void PrintBlocks(const std::string& title, const std::string& entry, const Value& list,
                 const Arguments& members) {
  std::cout << title << ":\n\n";
  for (size_t i = 0; i < list.size(); ++i) {
    std::cout << "    " << entry << " " << i << ":\n\n";
    for (const std::string& member : members) {
      const Value& value = list[i][member];
      if (value.exists()) std::cout << "      " << member << ": " << value.asString() << "\n";
    }
    std::cout << "\n";
  }
}

void PrintMemory() {
  Value slots = machine::Setting("memory.slots");
  if (slots.size() == 0) {
    std::cout << "Memory:\n\n      Memory: " << (physicalMemory() >> 30) << " GB\n\n";
    return;
  }
  // Without "Upgradeable Memory": readers would take that line for a slot.
  PrintBlocks("Memory", "Slot", slots, {"Size", "Type", "Manufacturer", "Serial Number"});
}

// From macOS 26 on the buses stand under the first type, before under the second.
Value UsbBuses(const std::string& type) {
  Value buses = Value::array();
  if ((type == "SPUSBHostDataType") != (operatingSystemVersion()[0] >= 26)) return buses;
  for (const Value& name : machine::Setting("usb.buses").items()) {
    buses.add(Value::dictionary({{"_name", name},
                                 {"host_controller", "Model USB Controller"},
                                 {"_items", Value::array()}}));
  }
  return buses;
}

int SystemProfiler(const Arguments& arguments) {
  if (arguments == Arguments{"SPHardwareDataType"}) {
    PrintHardware();
  } else if (arguments == Arguments{"SPPCIDataType"}) {
    PrintBlocks("PCI", "Card", machine::Setting("pci.cards"), {"Type", "Subsystem Vendor ID"});
  } else if (arguments == Arguments{"SPMemoryDataType"}) {
    PrintMemory();
  } else if (arguments.size() == 2 &&
             (arguments[0] == "SPUSBHostDataType" || arguments[0] == "SPUSBDataType")) {
    Value buses = UsbBuses(arguments[0]);
    if (arguments[1] == "-json") {
      std::cout << machine::Json(Value::dictionary({{arguments[0], buses}})) << "\n";
    } else if (arguments[1] == "-xml") {
      PrintPropertyList(Value::array({Value::dictionary({{"_items", buses}})}));
    } else {
      return Unknown(arguments);
    }
  } else {
    return Unknown(arguments);
  }
  return 0;
}

const Programs kPrograms = {{"/usr/sbin/system_profiler", SystemProfiler}};

}  // namespace
}  // namespace mac::programs
