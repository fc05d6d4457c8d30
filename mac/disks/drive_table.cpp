/*
 * Holds the fixed catalogue of drives and hands out its rows by name. Small helpers build the
 * parts that recur, such as an EFI partition, a single volume or a USB identity, and MakeTable()
 * puts them together. PlanOf() builds the table at its first call and searches it from then on.
 * FillDrive() turns a row into partitions and volumes, so what is written here decides what a
 * newly filled drive contains.
 */
#include "mac/disks/drive_table.h"

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/ProductData/usb_ids.h"

namespace mac::disks {
namespace {

using namespace content;
using namespace product;

// These are bytes: 200 MiB that begin at 1 MiB, so the next partition begins at 201 MiB, which is
// 210763776.
constexpr std::uint64_t kEfiSize = 209715200, kBehindEfi = kMiB + kEfiSize;
// These count sectors of 512 bytes, unlike the sizes above: 8 GiB and 32 GiB.
constexpr std::uint64_t kUnformatted = 16777216, kMediaSectors = 67108864;
// Names for the two trailing flags of a DrivePlan, which are given by position; `!kRemovable`
// fills the first when only the second is wanted.
constexpr bool kRemovable = true, kReadOnly = true;

PartitionPlan Efi() { return {1, kMiB, kEfiSize, kEfi, {{"msdos", "EFI"}}}; }

// Size 0 lets the partition run to EndOfRoom(), so the same plan fits a drive of any size.
std::vector<PartitionPlan> OneVolume(const char* type, const char* kind, const char* name) {
  return {{1, kMiB, 0, type, {{kind, name}}}};
}

// The UsbFace keeps only the pointer, so the text must live as long as the table does.
const char* UsbName(const char* drive) { return IdentityOf(drive).usbProduct; }

// `place` is an index into kPortableProducts, and the constants named kFirst... say where a family
// begins in it.
UsbFace Portable(int place, const char* drive, int speed = 3, bool hub = false) {
  return {kUsbVendor, kPortableProducts[place], 0x0100, UsbName(drive), speed, 98, hub};
}

// Foreign media have ids that no table of the system knows.
constexpr unsigned kForeignVendor = 0xF2A1;

UsbFace Foreign(unsigned id, const char* name, int protocol) {
  return {kForeignVendor, id, 0x0100, name, 3, protocol};
}

// Works on its own copy, so the face that was passed in stays as it was.
UsbFace Speechless(UsbFace face) {
  face.speedElsewhere = true;
  return face;
}

// The rows are filled by position, so a new field in DrivePlan, PartitionPlan or UsbFace belongs
// behind the present ones, or the values shift. An empty {} skips a field to reach a later one.
// Partition starts and sizes are bytes, while the size of a drive is in sectors. On `sata` each
// partition begins where the one before ends: 1048576 + 1073741824 = 1074790400. On `sd-card` the
// logical partitions 5 and 6 lie inside the extended partition 3, each with 1 MiB left free before
// it.
std::vector<DrivePlan> MakeTable() {
  const UsbFace cardReader = {kUsbVendor, kCardReaders[0][0], 0x0032, UsbName("sd-card"), 3, 80};
  const UsbFace flash = {kUsbVendor, kFlashProduct, 0x0100, UsbName("flash"), 3, 80, true};
  const UsbFace foreignReader = {
      kReaderVendors[0], kPortableProducts[kFirstReader], 0x0100, UsbName("sd-express"), 4, 98};
  const UsbFace romBoard = {kBridgeVendor, kBridgeRomProduct, 0x0100, "Bridge"};
  // Shared by `system2` and `sata2`, which differ in their kind and road.
  const machine::Options foreign = {{"model", "Example Disk 512"}, {"genuine", "refuse"}};

  // clang-format off
  return {
      // The default machine.
      {"system", "nvme", 500118192, Road::Nvme, kGuidScheme,
       {Efi(), {2, kBehindEfi, 0, kApfsStore,
                {{"apfs", "Mac HD - Data", "Data", "hidden"}, {"apfs", "Preboot", "Preboot"},
                 {"apfs", "Recovery", "Recovery"}, {"apfs", "VM", "VM"},
                 {"apfs", "Mac HD", "System", "readonly"}, {"apfs", "Extra"}}}}},
      {"sata", "sata", 4194304, Road::Sata, kGuidScheme,
       {{1, kMiB, 1073741824, kData, {{"exfat", "Store"}}},
        {2, 1074790400, 16777216, kReserved},
        {3, 1091567616, 536870912, kHfs, {{"hfs", "Photos"}}},
        {4, 1628438528, 134217728, kData},
        {5, 1762656256, 67108864, kUnknown}}},
      {"usb-sata", "usb-sata", 16777216, Road::UsbDriver, kMbrScheme,
       OneVolume(kData, "exfat", "Portable"), Speechless(Portable(0, "usb-sata"))},
      {"usb-nvme", "usb-nvme", 16777216, Road::UsbDriver, kGuidScheme,
       {Efi(), {2, kBehindEfi, 0, kApfsStore,
                {{"apfs", "Work"}, {"apfs", "Vault", "", "encrypted"}, {"apfs", "Notes"}}}},
       Portable(kFirstNvme, "usb-nvme", 4, true)},
      {"thunderbolt", "thunderbolt", 16777216, Road::Thunderbolt, kGuidScheme,
       {Efi(), {2, kBehindEfi, 0, kData, {{"exfat", "Bolt"}}}}},
      {"sd-card", "card", 125042688, Road::Usb, kMbrScheme,
       {{1, kMiB, 17179869184, kData, {{"msdos", "CARD"}}},
        {2, 17180917760, 17179869184, kData, {{"exfat", "FILM"}}},
        {3, 34360786944, 29660020736, kExtended},
        {5, 34361835520, 8589934592, kData, {{"msdos", "LOG"}}},
        {6, 42952818688, 21067988992, kData, {{"exfat", "MORE"}}}},
       cardReader, {}, kRemovable},
      {"flash", "flash", 62533296, Road::Usb, kMbrScheme,
       OneVolume(kData, "msdos", "STICK"), flash, {}, kRemovable},
      {"sd-express", "nvme-card", 250069680, Road::UsbDriver, kMbrScheme,
       OneVolume(kData, "exfat", "EXPRESS"), foreignReader},

      // Waiting to be attached.
      {"system2", "nvme", kUnformatted, Road::Nvme, "", {}, {}, foreign},
      {"sata2", "sata", kUnformatted, Road::Sata, "", {}, {}, foreign},
      {"usb-sata-legacy", "usb-sata", kUnformatted, Road::UsbDriver, "", {},
       Portable(0, "usb-sata-legacy"), {{"protocol", "legacy"}}},
      {"morvel", "usb-sata", kUnformatted, Road::UsbDriver, "", {},
       Portable(kFirstMorvel, "morvel"), {{"morvel", "1"}}},
      {"usb-nvme-finger", "usb-nvme", kUnformatted, Road::UsbDriver, "", {},
       Portable(kFirstNvme, "usb-nvme-finger"), {{"fingerprint", "1"}}},
      {"zaphe", "usb-nvme", kUnformatted, Road::UsbDriver, "", {},
       Portable(kFirstZaphe, "zaphe"), {{"zaphe", "1"}}},
      {"sd-slot", "card", kMediaSectors, Road::Slot, kMbrScheme,
       OneVolume(kData, "msdos", "SLOT"), {}, {}, kRemovable},
      {"foreign-flash", "plain", kMediaSectors, Road::Usb, kMbrScheme,
       OneVolume(kData, "msdos", "FOREIGN"), Foreign(0x0001, "Example Stick", 80),
       {{"vendor", "Example"}, {"product", "Stick"}}, kRemovable},
      {"oem-flash", "plain", kMediaSectors, Road::Usb, kMbrScheme,
       OneVolume(kData, "msdos", "OEM"), Foreign(0x0002, "Drive", 80),
       {{"vendor", "Pivra"}, {"product", "Drive"}}, kRemovable},

      // For rare branches of the callers.
      {"image", "plain", kUnformatted, Road::Image, kGuidScheme,
       OneVolume(kHfs, "hfs", "Image"), {}, {}, kRemovable},
      {"rom-board", "plain", 0, Road::UsbDevice, "", {}, romBoard},
      {"fusion", "plain", kUnformatted, Road::Sata, kGuidScheme,
       {{1, kMiB, 0, kApfsStore, {{"apfs", "Fusion"}}}, {1, kMiB, 0, kApfsStore, {}, kSecondDisk}},
       {}, {}, !kRemovable, kReadOnly},
      {"corestorage", "plain", kUnformatted, Road::Sata, kGuidScheme,
       OneVolume(kCoreStorage, "hfs", "Logical"), {}, {}, !kRemovable, kReadOnly},
      {"optical", "plain", 9180416, Road::Optical, kAppleScheme,
       OneVolume(kHfs, "hfs", "Disc"), Foreign(0x0003, "Example DVD", 98),
       {{"vendor", "Example"}, {"product", "DVD"}}, !kRemovable, kReadOnly},
  };
  // clang-format on
}

}  // namespace

const DrivePlan* PlanOf(const std::string& drive) {
  // Built once, at the first call, and never destroyed, so the pointers handed out stay valid
  // until the process ends, even while other static objects are being destroyed.
  static const auto& kTable = *new std::vector<DrivePlan>(MakeTable());
  for (const DrivePlan& plan : kTable) {
    if (drive == plan.name) return &plan;
  }
  // An unknown name is no error here; callers that dereference the result at once must pass a name
  // from the table.
  return nullptr;
}

}  // namespace mac::disks
