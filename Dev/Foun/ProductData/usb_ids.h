// USB identifiers of the maker's drives and of the readers and boards that the system knows.
#pragma once

namespace product {

inline constexpr unsigned short kUsbVendor = 0xF1D5;  // the maker's

// Other vendors whose readers take NVMe SD cards. They share the product ids below.
inline constexpr unsigned short kReaderVendors[3] = {0x0BDA, 0x0781, 0x21C4};

// The bridge board of a portable drive that runs from its ROM.
inline constexpr unsigned short kBridgeVendor = 0x174C;
inline constexpr unsigned short kBridgeRomProduct = 0x2362;

// Drives behind the USB driver. The place in the table decides the class: 1 to 9 portable drives
// with SATA inside (8 and 9: Morvel), 10 to 15 with NVMe inside (14 and 15: Zaphe), 16 to 19
// readers of NVMe SD cards.
inline constexpr unsigned short kPortableProducts[19] = {
    0x6A01, 0x6A02, 0x6A03, 0x6A04, 0x6A05, 0x6A06, 0x6A07,  // SATA inside
    0x6A18, 0x6A19,                                          // Morvel
    0x6B01, 0x6B02, 0x6B03, 0x6B04,                          // NVMe inside
    0x6B1A, 0x6B1B,                                          // Zaphe
    0x9210, 0x9220, 0xCFD2, 0xB075,                          // readers of NVMe SD cards
};
inline constexpr int kFirstMorvel = 7, kFirstNvme = 9, kFirstZaphe = 13,
                     kFirstReader = 15;  // counted from 0

// The maker's readers of memory cards, in two generations, and its flash drives: in none of the
// tables above.
inline constexpr unsigned short kCardReaders[2][2] = {{0x7C01, 0x7C02}, {0x7C11, 0x7C12}};
inline constexpr unsigned short kFlashProduct = 0x7D01;

}  // namespace product
