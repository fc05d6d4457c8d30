// Names of the maker's drives.
#pragma once

#include <string_view>

namespace product {

// Drives made for another brand: their SCSI vendor text begins with the word, in any case.
inline constexpr char kOemVendorWord[] = "pivra";
inline constexpr char kOemModel[] = "Pivra USB Drive";

// In the names of the earlier portable drives, which count on like this: "Portable SSD V2".
inline constexpr const char* kEarlierPortableWords[] = {"v1", "v2", "v3"};

// What a drive says of itself. SCSI vendor and product texts have at most 8 and 16 characters;
// firmware revisions have 8.
struct DriveIdentity {
  const char* drive;  // name of the drive on the modelled Mac
  const char* model;
  const char* firmware;
  const char* vendor;
  const char* product;
  const char* usbProduct;  // "USB Product Name"; empty: not on USB
};

inline constexpr DriveIdentity kDriveIdentities[] = {
    {"system", "Orvenda SSD 901", "SSD90101", "Orvenda", "SSD 901", ""},
    {"sata", "Orvenda SSD 101 2GB", "SSD10101", "Orvenda", "SSD 101", ""},
    {"usb-sata", "Orvenda Portable SSD V2", "POR00201", "Orvenda", "Portable SSD V2",
     "Portable SSD V2"},
    {"usb-sata-legacy", "Orvenda Portable SSD V1", "POR00101", "Orvenda", "Portable SSD V1",
     "Portable SSD V1"},
    {"morvel", "Orvenda Portable SSD Morvel", "MOR00101", "Orvenda", "Portable Morvel",
     "Portable SSD Morvel"},
    {"usb-nvme", "Orvenda Portable SSD Ruvask", "RUV00101", "Orvenda", "Portable Ruvask",
     "Portable SSD Ruvask"},
    {"usb-nvme-finger", "Orvenda Portable SSD Velmo", "VEL00101", "Orvenda", "Portable Velmo",
     "Portable SSD Velmo"},
    {"zaphe", "Orvenda Portable SSD Zaphe", "ZAP00101", "Orvenda", "Portable Zaphe",
     "Portable SSD Zaphe"},
    {"thunderbolt", "Orvenda Portable SSD Kestan", "KES00101", "Orvenda", "Portable Kestan", ""},
    {"sd-express", "SDX0004 Orvenda SD Express", "EXP001", "Generic", "RTL Reader",
     "RTL Card Reader"},
    {"sd-card", "Orvenda SD Teva", "", "Orvenda", "Card Reader", "Card Reader"},
    {"sd-slot", "Orvenda SD Teva", "", "", "", ""},
    {"flash", "Orvenda Flash Drive Tovan", "TOV00101", "Orvenda", "Flash Drive",
     "Flash Drive Tovan"},
};

// Empty texts for a drive without a row.
constexpr DriveIdentity IdentityOf(std::string_view drive) {
  for (const DriveIdentity& identity : kDriveIdentities) {
    if (drive == identity.drive) return identity;
  }
  return {"", "", "", "", "", ""};
}

// The supported-commands reply of the maker's drives begins with this.
inline constexpr unsigned char kSupportedCommandsSignature[32] = {
    4, 15, 5, 2, 5, 6,  4, 5, 4, 14, 4, 4, 4, 1,  2, 0,
    5, 4,  4, 1, 4, 12, 5, 6, 4, 5,  5, 2, 4, 15, 4, 14};

}  // namespace product
