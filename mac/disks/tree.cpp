#include "mac/disks/tree.h"

#include <algorithm>
#include <cstring>

#include "Dev/Foun/ProductData/maker.h"
#include "mac/disks.h"

namespace mac::disks {
namespace {

// ---- The device's side: chains of classes, from the top down ----

constexpr char kUsbDriver[] = "com_orvenda_driver_Talveron",
               kThunderboltDriver[] = "com_orvenda_driverX_Talveron";

struct Chain {
  Road road;
  const char* protocol;              // disk arbitration's word
  const char* interconnect;          // "Physical Interconnect Location"; "": none
  std::vector<const char*> classes;  // the Thunderbolt driver has no children
};

const Chain& ChainOf(Road road) {
  static const auto& kChains = *new std::vector<Chain>{
      {Road::Sata,
       "SATA",
       "Internal",
       {"IOPCIDevice", "IOAHCIController", "IOAHCIBlockStorageDevice", "IOBlockStorageDriver"}},
      {Road::Nvme,
       "PCI-Express",
       "Internal",
       {"IOPCIDevice", "IONVMeController", "IONVMeBlockStorageDevice", "IOBlockStorageDriver"}},
      {Road::Thunderbolt,
       "PCI-Express",
       "External",
       {"IOPCIDevice", "IOPCIDevice", kThunderboltDriver, "IONVMeController",
        "IONVMeBlockStorageDevice", "IOBlockStorageDriver"}},
      {Road::UsbDriver,
       "USB",
       "External",
       {"IOUSBHostDevice", "IOUSBHostInterface", "IOSCSIPeripheralDeviceNub", kUsbDriver,
        "IOBlockStorageServices", "IOBlockStorageDriver"}},
      {Road::Usb,
       "USB",
       "External",
       {"IOUSBHostDevice", "IOUSBHostInterface", "IOSCSIPeripheralDeviceNub",
        "IOSCSIPeripheralDeviceType00", "IOBlockStorageServices", "IOBlockStorageDriver"}},
      {Road::Optical,
       "USB",
       "External",
       {"IOUSBHostDevice", "IOUSBHostInterface", "IOSCSIPeripheralDeviceNub",
        "IOSCSIPeripheralDeviceType00", "IODVDServices", "IOBlockStorageDriver"}},
      {Road::UsbDevice, "USB", "External", {"IOUSBHostDevice"}},
      {Road::Slot,
       "Secure Digital",
       "Internal",
       {"IOPCIDevice", "IOSDHostController", "IOBlockStorageServices", "IOBlockStorageDriver"}},
      {Road::Image, "Virtual Interface", "", {"IOBlockStorageDevice", "IOBlockStorageDriver"}},
  };
  return *std::find_if(kChains.begin(), kChains.end(),
                       [&](const Chain& chain) { return chain.road == road; });
}

constexpr char kTop[] = "top", kResources[] = "resources", kUsb[] = "usb", kHub[] = "usb/30";

std::string Attachment(const DrivePlan& plan) {
  switch (plan.road) {
    case Road::UsbDriver:
    case Road::Usb:
    case Road::UsbDevice:
    case Road::Optical:
      return plan.usb.hub ? kHub : kUsb;
    case Road::Image:
      return kResources;
    default:
      return kTop;
  }
}

std::string LittleEndian(std::uint32_t number) {
  std::string bytes;
  for (int i = 0; i < 4; ++i) bytes += static_cast<char>(number >> 8 * i);
  return bytes;
}

// Controllers of other makers have ids that nobody knows.
constexpr unsigned kForeignPciVendor = 0xF2A1;

struct PciFace {
  unsigned vendor, device;
  const char* bundle;
};

PciFace PciFaceOf(const DriveRow& drive, bool port) {
  const DrivePlan& plan = PlanOf(drive);
  const bool makers = !plan.options.count("genuine");
  if (port) return {kForeignPciVendor, 0x0005, "com.example.bridge"};
  switch (plan.road) {
    case Road::Thunderbolt:
      return {product::kPciVendor, product::kThunderboltControllerDevice, "com.example.nvme"};
    case Road::Nvme:
      if (makers) return {product::kPciVendor, product::kNvmeControllerDevice, "com.example.nvme"};
      return {kForeignPciVendor, 0x0002, "com.example.nvme"};
    case Road::Sata:
      return {kForeignPciVendor, 0x0003, "com.example.ahci"};
    default:
      return {kForeignPciVendor, 0x0004, "com.example.sdhost"};
  }
}

bool External(const DriveRow& drive) {
  return std::strcmp(ChainOf(PlanOf(drive).road).interconnect, "External") == 0;
}

std::string SchemeShown(const DriveRow& drive) {
  if (drive.area == kSecureArea) return content::kMbrScheme;
  return drive.area == kUserArea ? drive.scheme : "";
}

class Builder {
 public:
  explicit Builder(const State& state) : state_(state) {}

  std::vector<Node> Build() {
    Platform();
    for (const DriveRow& drive : state_.drives) {
      if (drive.attached) Drive(drive);
    }
    return std::move(nodes_);
  }

 private:
  Node& Add(const std::string& key, const std::string& parent, const std::string& className,
            const std::string& drive = "") {
    nodes_.push_back({key, parent, className, drive, Value::dictionary(), {}});
    return nodes_.back();
  }

  void Platform() {
    Add(kTop, "", "IOPlatformExpertDevice");
    Add(kResources, kTop, "IOResources");
    Add(kUsb, kTop, "AppleUSBXHCI").properties.set("UsbHostControllerProtocolRevision", "3.1");
    for (auto [key, hub] : {std::pair(kHub, "AppleUSB30Hub"),
                            {"usb/20", "AppleUSB20Hub"},
                            {"usb/any", "AppleUSBHub"}}) {
      Add(key, kUsb, hub).properties.set("IOClass", hub);
    }
  }

  void Drive(const DriveRow& drive) {
    Device(drive, kUserArea);
    if (!state_.Drive(drive.name)->units.count(kSecondDisk)) return;
    Device(drive, kSecondDisk);
  }

  // One whole disk with all above and below it. A drive has one, `fusion` two.
  void Device(const DriveRow& drive, const std::string& disk) {
    const DrivePlan& plan = PlanOf(drive);
    const Chain& chain = ChainOf(plan.road);
    std::string parent = Attachment(plan);
    int step = 0;
    for (const char* className : chain.classes) {
      std::string key = drive.name + "/" + disk + "/" + std::to_string(step);
      const bool plain = drive.plain.count(className) != 0;
      Node& node = Add(key, parent, plain ? "IOService" : className, drive.name);
      if (!plain) DeviceProperties(drive, disk, className, step, node.properties);
      if (std::strcmp(className, kThunderboltDriver) != 0) parent = key;
      ++step;
    }
    if (plan.usb.speedElsewhere) SpeedElsewhere(drive);
    if (drive.shown) WholeDisk(drive, disk, parent);
  }

  void DeviceProperties(const DriveRow& drive, const std::string& disk, const std::string& name,
                        int step, Value& properties) {
    const DrivePlan& plan = PlanOf(drive);
    auto set = [&](const char* key, Value value) { properties.set(key, std::move(value)); };
    if (name == "IOPCIDevice") {
      PciProperties(drive, disk, step, properties);
    } else if (name == "IONVMeController") {
      set("Vendor Name", "Example");
    } else if (name == "IOUSBHostDevice") {
      UsbIds(plan.usb, properties);
      set("USB Vendor Name", drive.vendor);
      set("USB Product Name", plan.usb.name);
      set("USB Serial Number", drive.serial);
      if (!plan.usb.speedElsewhere) set("Device Speed", plan.usb.speed);
      if (drive.pattern == "sd-express") set("Revision", Value::data("\x01\x03"));
    } else if (name == "IOUSBHostInterface") {
      UsbIds(plan.usb, properties);
      set("bInterfaceProtocol", plan.usb.protocol);
    } else if (name == "IOSCSIPeripheralDeviceNub") {
      set("Vendor Identification", drive.vendor);
      set("Product Identification", drive.product);
    } else if (name == "IONVMeBlockStorageDevice") {
      set("NVMe SMART Capable", true);
    } else if (name == "IOAHCIBlockStorageDevice") {
      set("SMART Capable", true);
      set("Device Characteristics", Value::dictionary({{"ATA Features", 1 << 5}}));
    } else if (name == "IODVDServices") {
      set("device-type", "DVD");
      set("Device Characteristics",
          Value::dictionary({{"Product Name", drive.product}, {"Vendor Name", drive.vendor}}));
    }
    const char* interconnect = ChainOf(plan.road).interconnect;
    const bool storageDevice = name == "IOBlockStorageServices" || name == "IODVDServices" ||
                               name == "IONVMeBlockStorageDevice" ||
                               name == "IOAHCIBlockStorageDevice";
    if (storageDevice) set("Physical Interconnect Location", interconnect);
  }

  void PciProperties(const DriveRow& drive, const std::string& disk, int step, Value& properties) {
    const bool port = PlanOf(drive).road == Road::Thunderbolt && step == 0;
    const PciFace face = PciFaceOf(drive, port);
    const auto place = &drive - state_.drives.data();
    properties.set("pcidebug", std::to_string(place + 1) + ":" + std::to_string(step) + ":" +
                                   (disk == kSecondDisk ? "1" : "0"));
    properties.set("vendor-id", Value::data(LittleEndian(face.vendor)));
    properties.set("device-id", Value::data(LittleEndian(face.device)));
    properties.set("revision-id", Value::data(LittleEndian(0)));
    properties.set("driver-child-bundle", face.bundle);
    properties.set("IOPCIExpressLinkStatus", 0x43);
    properties.set("IOPCIExpressLinkCapabilities", 0x44);
  }

  static void UsbIds(const UsbFace& usb, Value& properties) {
    properties.set("idVendor", usb.vendor);
    properties.set("idProduct", usb.product);
    properties.set("bcdDevice", usb.version);
  }

  void SpeedElsewhere(const DriveRow& drive) {
    Value& properties =
        Add(drive.name + "/speed", kResources, "IOUSBDevice", drive.name).properties;
    properties.set("USB Serial Number", drive.serial);
    properties.set("Device Speed", PlanOf(drive).usb.speed);
  }

  // ---- The disk's side ----

  Node& AddMedium(const std::string& key, const std::string& parent, const std::string& className,
                  Medium medium) {
    medium.whole = "disk" + std::to_string(medium.unit);
    if (medium.name.empty()) medium.name = medium.whole;
    if (medium.number != 0 && medium.level != Medium::Snapshot) {
      medium.name = medium.whole + "s" + std::to_string(medium.number);
    }
    Node& node = Add(key, parent, className, medium.drive->name);
    Value& properties = node.properties;
    properties.set("BSD Name", medium.name);
    properties.set("BSD Unit", medium.unit);
    properties.set("Size", medium.size);
    properties.set("Preferred Block Size", kSector);
    properties.set("Removable", PlanOf(*medium.drive).removable);
    properties.set("Whole", medium.Whole());
    if (!medium.content.empty()) properties.set("Content", medium.content);
    node.medium = std::move(medium);
    return node;
  }

  void WholeDisk(const DriveRow& drive, const std::string& disk, const std::string& parent) {
    const std::string key = drive.name + "/" + disk;
    Medium whole;
    whole.unit = drive.units.at(disk);
    whole.size = drive.size;
    whole.content = SchemeShown(drive);
    whole.drive = &drive;
    const bool optical = PlanOf(drive).road == Road::Optical;
    AddMedium(key, parent, optical ? "IODVDMedia" : "IOMedia", whole);
    if (whole.content.empty()) return;

    // A new table is a new scheme, so that its partitions never hang below an old one.
    const std::string scheme = key + "/" + whole.content;
    Add(scheme, key,
        whole.content == content::kGuidScheme  ? "IOGUIDPartitionScheme"
        : whole.content == content::kMbrScheme ? "IOFDiskPartitionScheme"
                                               : "IOApplePartitionScheme",
        drive.name);
    const std::string area = disk == kSecondDisk ? disk : drive.area;
    for (const PartitionRow& partition : state_.partitions) {
      if (partition.drive != drive.name || partition.area != area) continue;
      if (partition.content != content::kExtended) Partition(drive, partition, whole, scheme);
    }
  }

  void Partition(const DriveRow& drive, const PartitionRow& partition, const Medium& whole,
                 const std::string& parent) {
    const std::string key = "partition " + std::to_string(partition.id);
    Medium medium = whole;
    medium.level = Medium::Partition;
    medium.name.clear();
    medium.number = partition.number;
    medium.size = partition.container ? partition.Total() : partition.size;
    medium.content = partition.content;
    medium.partition = &partition;
    medium.container = partition.container;
    const bool logical = partition.content == content::kCoreStorage;
    auto volumes = state_.VolumesOn(partition.id);
    if (!partition.container && !logical && !volumes.empty()) medium.volume = volumes[0];
    Value& properties = AddMedium(key, parent, "IOMedia", medium).properties;
    properties.set("Partition ID", partition.number);
    properties.set("Base", partition.start);
    if (partition.container) Container(drive, partition, key);
    if (logical && !volumes.empty()) LogicalVolume(drive, partition, *volumes[0], key);
  }

  void Container(const DriveRow& drive, const PartitionRow& store, const std::string& parent) {
    const std::string below = " of " + std::to_string(store.id);
    Medium disk;
    disk.level = Medium::Container;
    disk.unit = drive.units.at(std::to_string(store.container));
    disk.size = state_.Ceiling(store.container);
    disk.content = content::kApfsContainer;
    disk.drive = &drive;
    disk.partition = state_.Partition(store.container);
    disk.container = store.container;
    disk.again = store.id != store.container;
    Add("scheme" + below, parent, "AppleAPFSContainerScheme", drive.name);
    AddMedium("container" + below, "scheme" + below, "AppleAPFSMedia", disk);
    if (disk.again) return;
    for (const VolumeRow* volume : state_.VolumesOn(store.container)) {
      ContainedVolume(disk, *volume, "container" + below);
    }
  }

  void ContainedVolume(Medium medium, const VolumeRow& volume, const std::string& parent) {
    const std::string key = "volume " + volume.uuid;
    medium.level = Medium::Volume;
    medium.number = volume.number;
    medium.name.clear();
    medium.volume = &volume;
    medium.content = content::kApfsVolume;
    const bool system = volume.role == "System";
    const bool grouped = system || volume.role == "Data";
    Node& node = AddMedium(key, parent, "AppleAPFSVolume", medium);
    if (!volume.role.empty()) node.properties.set("Role", Value::array({volume.role}));
    node.properties.set("VolGroupUUID",
                        grouped ? GroupOf(volume) : "00000000-0000-0000-0000-000000000000");
    if (!system) return;

    medium.level = Medium::Snapshot;
    medium.name = node.medium->name + "s1";
    node.properties.set("VolBootable", true);
    node.properties.set("VolGroupMntFromName", medium.name);
    AddMedium(key + " snapshot", key, "AppleAPFSSnapshot", medium);
  }

  // The Data volume's id names the group, as on a Mac.
  std::string GroupOf(const VolumeRow& member) const {
    for (const VolumeRow* volume : state_.VolumesOn(member.partition)) {
      if (volume->role == "Data") return volume->uuid;
    }
    return member.uuid;
  }

  void LogicalVolume(const DriveRow& drive, const PartitionRow& partition, const VolumeRow& volume,
                     const std::string& parent) {
    const std::string below = " of " + std::to_string(partition.id);
    Add("physical" + below, parent, "CoreStoragePhysical", drive.name);
    Add("group" + below, "physical" + below, "CoreStorageGroup", drive.name);
    Medium medium;
    medium.level = Medium::Container;
    medium.unit = drive.units.at(std::to_string(partition.id));
    medium.size = partition.size;
    medium.content = content::kHfs;
    medium.drive = &drive;
    medium.partition = &partition;
    medium.volume = &volume;
    AddMedium("logical" + below, "group" + below, "CoreStorageLogical", medium);
  }

  const State& state_;
  std::vector<Node> nodes_;
};

}  // namespace

bool Medium::Mounts() const { return volume && (volume->role != "System" || level == Snapshot); }

std::string Medium::MountPoint() const { return Mounts() ? volume->MountPoint() : ""; }

std::vector<Node> TreeOf(const State& state) { return Builder(state).Build(); }

const DrivePlan& PlanOf(const DriveRow& drive) { return *PlanOf(drive.pattern); }

Value Describe(const Medium& medium) {
  const DrivePlan& plan = PlanOf(*medium.drive);
  const Chain& chain = ChainOf(plan.road);
  const bool second = medium.partition ? medium.partition->area == kSecondDisk
                                       : medium.Whole() && medium.drive->units.count(kSecondDisk) &&
                                             medium.drive->units.at(kSecondDisk) == medium.unit;
  Value description = Value::dictionary({
      {kDADiskDescriptionMediaBSDNameKey, medium.name},
      {kDADiskDescriptionMediaWholeKey, medium.Whole()},
      {kDADiskDescriptionMediaRemovableKey, plan.removable},
      {kDADiskDescriptionMediaEjectableKey, plan.removable || External(*medium.drive)},
      {kDADiskDescriptionDeviceInternalKey, std::strcmp(chain.interconnect, "Internal") == 0},
      {kDADiskDescriptionDeviceProtocolKey, chain.protocol},
      {kDADiskDescriptionDevicePathKey,
       "IOService:/" + medium.drive->name + (second ? "/second" : "")},
  });
  if (!medium.content.empty()) description.set(kDADiskDescriptionMediaContentKey, medium.content);
  if (medium.volume) {
    description.set(kDADiskDescriptionVolumeMountableKey, true);
    description.set(kDADiskDescriptionVolumeNetworkKey, false);
    description.set(kDADiskDescriptionVolumeKindKey, medium.volume->kind);
    description.set(kDADiskDescriptionVolumeNameKey, medium.volume->name);
    description.set(kDADiskDescriptionVolumeUUIDKey, medium.volume->uuid);
    std::string path = medium.MountPoint();
    if (!path.empty()) description.set(kDADiskDescriptionVolumePathKey, path);
  } else if (!medium.Whole()) {
    description.set(kDADiskDescriptionVolumeMountableKey, false);
  }
  return description;
}

}  // namespace mac::disks
