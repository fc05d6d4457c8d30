// The host record: what the system knows of the computer that it runs on.
//
// Plain values. All texts are UTF-8, and numbers with a unit are texts, too. What is not known is
// empty, 0 or false; where it is "N/A", the member says so. What is never set here is for readers
// that also know other platforms.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct MOTHERBOARD_INFO {
  std::string manufacturer;
  std::string productName;
  std::string cpuVendor;  // "GenuineIntel"
  std::string version;
  std::string serialNumber;  // the computer's
};

struct PROCESSOR_INFO {
  std::string name;
  std::string currentClockSpeed;  // clocks as "2.600 GHz"
  std::string externalClock;
  std::string maxClockSpeed;
  std::string frequency;  // the same as `currentClockSpeed`
  std::string processorType;
  int32_t dataWidth = 0;  // 32 or 64
  int32_t coreCount = 0;
};

// Amounts as "6.000 GB", loads in whole percent. "Virtual" is the running program's own memory.
struct SYSTEM_MEMORY {
  std::string physicalTotal;
  std::string physicalAvailable;
  std::string physicalUsed;
  int32_t physicalLoad = 0;
  std::string virtualTotal;
  std::string virtualAvailable;
  std::string virtualUsed;
  int32_t virtualLoad = 0;
  std::string swapTotal;  // the three are "N/A" on a computer without swap
  std::string swapAvailable;
  std::string swapUsed;
  int32_t swapLoad = 0;
  std::string pageFile;  // never set here
};

// The main screen.
struct DESKTOP {
  std::string resolution;       // "2560x1440"
  std::string colorDepth;       // "24-bit"
  std::string colorComponents;  // "3"
  std::string fontResolution;   // never set here
  std::string refreshRate;      // "60.000000 Hz"
};

struct OS_INFO {
  std::string name;          // "macOS Sonoma"
  std::string version;       // "14.5.0"
  std::string architecture;  // "64-Bit" or "32-Bit"
  uint32_t localeCode = 0;   // the number that Windows gives the user's locale
  std::string language;      // the locale's name in its own language
  std::string kernelUuid;
  std::string servicePack;      // the minor version number
  std::string systemDirectory;  // "/"
  bool debugBuild = false;
  std::string osType;
};

// One audio device.
struct SOUND_DEVICE_INFO {
  std::string name;
  std::string manufacturer;
  std::string deviceUid;
  std::string deviceClass;  // "MEDIA"
  std::string transport;    // "Built In", "USB", ...
  std::string deviceId;
};

// One IPv4 address of a network interface.
struct NETWORK_INFO {
  std::string name;         // "en0"
  std::string description;  // the interface's kind; only in the first record of an interface
  std::string macAddress;
  std::vector<std::string> subnetMasks;
  std::vector<std::string> gateways;
  std::string dhcpServer;
  std::vector<std::string> dnsServers;
  std::vector<std::string> ipAddresses;
};

// One graphics device.
struct DISP_INFO {
  std::string chipset;
  std::string memorySize;  // "1536.000 MB"
  std::string caption;
  std::string description;
  std::string kind;           // "External", "Internal" or "Discrete"
  std::string driverVersion;  // this and the next three are never set here
  std::string driverProvider;
  std::string hardwareId;
  std::string location;
  uint64_t registryId = 0;
};

// One USB bus.
struct USB_CONTROLLER {
  std::string name;  // the host controller, with the bus's version: "AppleUSBXHCI USB 3.1"
  std::string manufacturer;
};

// An IDE or SCSI controller.
struct IDE_CONTROLLER {
  std::string name;
  std::string location;
  std::string driverVersion;
  std::string driverProvider;
  std::string hardwareId;
};

struct PNP_SIGNED_DRIVER {
  std::string deviceName;
  std::string deviceId;
  std::string deviceClass;
  std::string description;
  std::string manufacturer;
  std::string hardwareId;
  std::string location;
  std::string driverProvider;
  std::string driverVersion;
  std::string driverDate;
};

// One expansion slot.
struct SYSTEMSLOT_INFO {
  std::string slotType;
  std::string currentUsage;  // "N/A" when the source doesn't tell
  std::vector<std::string> properties;
};

// One memory slot. An empty one has the size "0MB", and nothing else.
struct MEMORYSLOT_INFO {
  std::string status;  // "In Use", or empty
  std::string size;
  std::string formFactor;
  std::string memoryType;
  std::string manufacturer;
  std::string serialNumber;
};

// One optical drive. "N/A": the drive doesn't say.
struct CD {
  std::string productName;
  std::string vendorName;
  std::string deviceType;
};

// The caches of one processor performance level; sizes in bytes.
struct CACHE {
  std::string name;
  std::string l1DataSize;
  std::string l1InstructionSize;
  std::string l2Size;
  std::string l3Size;
};

struct COMPUTER {
  std::string computerName;
  std::string userName;  // of the user who runs this program
};

// Firmware and identity of the computer.
struct DMI_INFO {
  std::string biosVendor;
  std::string biosVersion;
  std::string systemManufacturer;
  std::string systemProduct;
  std::string platformUuid;
  std::string systemVersion;  // never set here
  std::string serialNumber;
};

struct SysInfo {
  MOTHERBOARD_INFO motherboard;
  PROCESSOR_INFO processor;
  SYSTEM_MEMORY memory;
  DESKTOP desktop;
  OS_INFO os;
  SOUND_DEVICE_INFO sound;
  std::vector<NETWORK_INFO> networks;
  std::vector<DISP_INFO> displays;
  std::vector<USB_CONTROLLER> usbControllers;
  std::vector<IDE_CONTROLLER> ideControllers;  // this and the next two stay empty here
  std::vector<IDE_CONTROLLER> scsiControllers;
  std::vector<PNP_SIGNED_DRIVER> signedDrivers;
  std::vector<SYSTEMSLOT_INFO> systemSlots;
  std::vector<MEMORYSLOT_INFO> memorySlots;
  std::vector<CD> opticalDrives;
  std::vector<CACHE> caches;
  COMPUTER computer;
  DMI_INFO dmi;
  int32_t systemType = 0;  // 1: a portable computer that runs on its battery
};

// What requests to the update server say of the computer as a whole ...
struct SysInfoUPPLCNonDevice {
  OS_INFO os;
  MOTHERBOARD_INFO motherboard;
  SYSTEM_MEMORY memory;
};

// ... and of the controller behind one drive. Identifiers are those of the PCI bus, in lower-case
// hexadecimal.
struct DRIVER_INFO_FORUPPLC {
  std::string vendorId;
  std::string deviceId;
  std::string revisionId;
  std::string driverName;
  std::string driverVersion;  // never set here
};

struct SysInfoForUPPLC {
  DRIVER_INFO_FORUPPLC driverInfo;
  std::string halVersion;  // never set here
  int32_t systemType = 0;  // as in the host record
};
