#include "Dev/BL/TELEMETRY/host_report.h"

#include "Dev/BL/SYSINFO/manager.h"
#include "Dev/Foun/json.h"

namespace {

// What display adapters and storage controllers have in common.
template <class Device>
Json::Value Described(const Device& device) {
  Json::Value value;
  value["Hardware ID"] = device.hardwareId;
  value["Location"] = device.location;
  value["Driver Provider"] = device.driverProvider;
  value["Driver Version"] = device.driverVersion;
  return value;
}

Json::Value Adapters(const SysInfo& host) {
  Json::Value adapters;
  for (const DISP_INFO& display : host.displays) {
    Json::Value adapter = Described(display);
    adapter["Chipset"] = display.chipset;
    adapters.append(adapter);
  }
  return adapters;
}

void AddControllers(Json::Value& storage, const char* kind,
                    const std::vector<IDE_CONTROLLER>& controllers) {
  for (const IDE_CONTROLLER& controller : controllers) {
    Json::Value named;
    named[kind] = Described(controller);
    named[kind]["Name"] = controller.name;
    storage.append(named);
  }
}

}  // namespace

std::string FITSysInfo::MakeSysInfo(const ISIM* manager) {
  const SysInfo host = manager ? *manager->GetSysInfo() : SysInfo();
  Json::Value report;

  Json::Value& system = report["OS"];
  system["Name"] = host.os.name;
  system["Version"] = host.os.version;
  system["Architecture"] = host.os.architecture;
  system["Language"] = host.os.language;
  system["ServicePack"] = host.os.servicePack;
  system["Debug"] = host.os.debugBuild;

  report["CPU"]["Name"] = host.processor.name;
  report["CPU"]["Frequency"] = host.processor.frequency;

  report["Memory"]["Physical"] = host.memory.physicalTotal;
  report["Memory"]["Virtual"] = host.memory.virtualTotal;
  report["Memory"]["PageFile"] = host.memory.swapTotal;

  report["BIOS"]["Vendor"] = host.dmi.biosVendor;
  report["BIOS"]["Version"] = host.dmi.biosVersion;

  Json::Value& computer = report["System"];
  computer["Manufacturer"] = host.dmi.systemManufacturer;
  computer["Product"] = host.dmi.systemProduct;
  computer["Version"] = host.dmi.systemVersion;
  computer["SystemType"] = host.systemType;

  Json::Value& board = report["MotherBoard"];
  board["Manufacturer"] = host.motherboard.manufacturer;
  board["Name"] = host.motherboard.productName;
  board["Version"] = host.motherboard.version;

  Json::Value& desktop = report["Desktop"];
  desktop["Resolution"] = host.desktop.resolution;
  desktop["Color Depth"] = host.desktop.colorDepth;
  desktop["Font Resolution"] = host.desktop.fontResolution;
  desktop["Refresh Rate"] = host.desktop.refreshRate;

  report["Display"]["Adapters"] = Adapters(host);

  Json::Value& storage = report["Storage"];
  AddControllers(storage, "IDE Controllers", host.ideControllers);
  AddControllers(storage, "SCSI Controllers", host.scsiControllers);
  return JsonText(report);
}
