// Names of the maker's drives.
#pragma once

namespace product {

// Drives made for another brand: their SCSI vendor text begins with the word, in any case.
inline constexpr char kOemVendorWord[] = "pivra";
inline constexpr char kOemModel[] = "Pivra USB Drive";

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
    {"system", "Orvenda SSD 970", "2ORV5EA7", "Orvenda", "SSD 970", ""},
    {"sata", "Orvenda SSD 870 Teva 2GB", "SVT02B6Q", "Orvenda", "SSD 870", ""},
    {"usb-sata", "Orvenda Portable SSD V5", "MVT41P1Q", "Orvenda", "Portable SSD V5",
     "Portable SSD V5"},
    {"usb-sata-legacy", "Orvenda Portable SSD V3", "MVT31P1Q", "Orvenda", "Portable SSD V3",
     "Portable SSD V3"},
    {"morvel", "Orvenda Portable SSD Morvel", "MVM11P1Q", "Orvenda", "Portable Morvel",
     "Portable SSD Morvel"},
    {"usb-nvme", "Orvenda Portable SSD V7", "RXT71P0Q", "Orvenda", "Portable SSD V7",
     "Portable SSD V7"},
    {"usb-nvme-finger", "Orvenda Portable SSD Velmo", "RXV71P0Q", "Orvenda", "Portable Velmo",
     "Portable SSD Velmo"},
    {"zaphe", "Orvenda Portable SSD Zaphe", "RXZ91P0Q", "Orvenda", "Portable Zaphe",
     "Portable SSD Zaphe"},
    {"thunderbolt", "Orvenda Portable SSD Kestan", "TBK01P0Q", "Orvenda", "Portable Kestan", ""},
    {"sd-express", "SXG128K Orvenda SD Express 128GB", "EXP100", "Generic", "RTL Reader",
     "RTL Card Reader"},
    {"sd-card", "Orvenda SD Teva", "", "Orvenda", "Card Reader", "Card Reader"},
    {"sd-slot", "Orvenda SD Teva", "", "", "", ""},
    {"flash", "Orvenda Flash Drive Tovan", "1100", "Orvenda", "Flash Drive", "Flash Drive Tovan"},
};

// The supported-commands reply of the maker's drives begins with this.
inline constexpr unsigned char kSupportedCommandsSignature[32] = {
    4, 15, 5, 2, 5, 6,  4, 5, 4, 14, 4, 4, 4, 1,  2, 0,
    5, 4,  4, 1, 4, 12, 5, 6, 4, 5,  5, 2, 4, 15, 4, 14};

}  // namespace product
