/*
 * Tells whether one class name equals another or descends from it, using a fixed table that maps
 * each class to its parent. Conforms starts at the class it is given and climbs from parent to
 * parent until it meets the ancestor or a name without a row. The table is built at the first call
 * and only read afterwards.
 */
#include "mac/registry/classes.h"

#include <unordered_map>

namespace mac::registry {
namespace {

// Class and parent. All derive from IOService.
const std::unordered_map<std::string, std::string>& Parents() {
  // The root's parent is the empty string, which has no row of its own; that is what ends a climb.
  constexpr char kTop[] = "IOService";
  // Never deleted, so the table can still be read while other statics are destroyed at exit.
  static const auto& parents = *new std::unordered_map<std::string, std::string>{
      {kTop, ""},
      {"IOPlatformExpertDevice", kTop},
      {"IOResources", kTop},
      {"IOPCIDevice", kTop},
      {"IONVMeController", kTop},
      {"IOAHCIController", kTop},
      {"IOSDHostController", kTop},
      {"AppleUSBXHCI", kTop},
      {"AppleUSBHub", kTop},
      {"AppleUSB20Hub", "AppleUSBHub"},
      {"AppleUSB30Hub", "AppleUSBHub"},
      {"IOUSBHostDevice", kTop},
      {"IOUSBHostInterface", kTop},
      {"IOUSBDevice", kTop},
      {"IOSCSIPeripheralDeviceNub", kTop},
      {"IOSCSIPeripheralDeviceType00", kTop},
      {"com_orvenda_driver_Talveron", "IOSCSIPeripheralDeviceType00"},
      {"com_orvenda_driverX_Talveron", kTop},
      {"IOBlockStorageDevice", kTop},
      {"IOATABlockStorageDevice", "IOBlockStorageDevice"},
      {"IOAHCIBlockStorageDevice", "IOBlockStorageDevice"},
      {"IONVMeBlockStorageDevice", "IOBlockStorageDevice"},
      {"IOBlockStorageServices", "IOBlockStorageDevice"},
      {"IODVDServices", "IOBlockStorageDevice"},
      {"IOBlockStorageDriver", kTop},
      {"IOPartitionScheme", kTop},
      {"IOGUIDPartitionScheme", "IOPartitionScheme"},
      {"IOFDiskPartitionScheme", "IOPartitionScheme"},
      {"IOApplePartitionScheme", "IOPartitionScheme"},
      {"IOMedia", kTop},
      {"IOCDMedia", "IOMedia"},
      {"IODVDMedia", "IOMedia"},
      {"AppleAPFSMedia", "IOMedia"},
      {"AppleAPFSVolume", "AppleAPFSMedia"},
      {"AppleAPFSSnapshot", "AppleAPFSVolume"},
      {"AppleAPFSContainerScheme", kTop},
      {"CoreStoragePhysical", kTop},
      {"CoreStorageGroup", kTop},
      {"CoreStorageLogical", kTop},
  };
  return parents;
}

}  // namespace

bool Conforms(const std::string& className, const std::string& ancestor) {
  auto known = Parents().find(className);
  // AppleAPFSSnapshot climbs through AppleAPFSVolume and AppleAPFSMedia to IOMedia and then
  // IOService. A parent needs a row too, or the climb stops before comparing it, and rows must not
  // form a circle, or the loop would not end.
  while (known != Parents().end()) {
    if (known->first == ancestor) return true;
    known = Parents().find(known->second);
  }
  return false;
}

}  // namespace mac::registry
