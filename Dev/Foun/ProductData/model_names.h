// Names that the catalogue (models.h) doesn't tell apart.
#pragma once

namespace product {

// Drives made for other makers' computers begin with this; the part number goes on behind it.
inline constexpr char kOemPrefix[] = "ORVENDA AA";

// Its link has two lanes of PCI Express 5.0, or four of 4.0. So have its variants.
inline constexpr char kTwoFormLink[] = "Orvenda SSD 902";

// In the names of the NVMe drives that are made for the maker's own driver, in small letters.
inline constexpr char kDriverModel[] = "orvenda ssd 901";

}  // namespace product
