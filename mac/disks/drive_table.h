// All drives that the machine knows by name: what they are, where they hang, and what lies on them
// when they are first attached.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mac/disks/state.h"

namespace mac::disks {

// Types of partitions, on every table, and the schemes of tables.
namespace content {
inline constexpr char kGuidScheme[] = "GUID_partition_scheme",
                      kMbrScheme[] = "FDisk_partition_scheme",
                      kAppleScheme[] = "Apple_partition_scheme";
inline constexpr char kData[] = "EBD0A0A2-B9E5-4433-87C0-68B6B72699C7",
                      kEfi[] = "C12A7328-F81F-11D2-BA4B-00A0C93EC93B",
                      kReserved[] = "E3C9E316-0B5C-4DB8-817D-F92DF00215AE",
                      kHfs[] = "48465300-0000-11AA-AA11-00306543ECAC",
                      kApfsStore[] = "7C3457EF-0000-11AA-AA11-00306543ECAC",
                      kApfsContainer[] = "EF57347C-0000-11AA-AA11-00306543ECAC",
                      kApfsVolume[] = "41504653-0000-11AA-AA11-00306543ECAC",
                      kCoreStorage[] = "53746F72-6167-11AA-AA11-00306543ECAC",
                      kUnknown[] = "5EC0D15C-0000-4000-8000-000000000001";
inline constexpr char kExtended[] =
    "extended";  // holds the logical partitions; no medium of its own
}  // namespace content

struct VolumePlan {
  const char *kind, *name;
  const char* role = "";
  const char* flags = "";
};
struct PartitionPlan {
  int number;
  std::uint64_t start, size;  // size 0: all but the disk's last MiB
  const char* content;
  std::vector<VolumePlan> volumes = {};
  const char* area = kUserArea;
};

// Where a drive hangs in the registry (mac/disks/tree.cpp).
enum class Road { Sata, Nvme, Thunderbolt, UsbDriver, Usb, UsbDevice, Optical, Slot, Image };

struct UsbFace {
  unsigned vendor = 0, product = 0, version = 0x0100;
  const char* name = "";
  int speed = 3;
  int protocol = 98;            // 80: bulk only, 98: attached SCSI
  bool hub = false;             // on a hub, and not on the controller
  bool speedElsewhere = false;  // told by an IOUSBDevice below IOResources
};

struct DrivePlan {
  const char *name, *kind;
  std::uint64_t sectors;
  Road road;
  const char* scheme;
  std::vector<PartitionPlan> partitions = {};
  UsbFace usb = {};
  machine::Options options = {};
  bool removable = false, readOnly = false;  // readOnly: the disk utility refuses to change it
};

const DrivePlan* PlanOf(const std::string& drive);  // of this row; null: there is none

// The drives of a default machine, in the order in which they get their disk numbers.
inline constexpr const char* kDefaultDrives[] = {
    "system", "sata", "usb-sata", "usb-nvme", "thunderbolt", "sd-card", "flash", "sd-express"};

}  // namespace mac::disks
