// What the maker's drives are told by, beyond the rules on "Orvenda SSD" and a number.
#pragma once

namespace product {

// Portable drives: the line, a blank, and one of these at the beginning of the model name.
inline constexpr char kPortableLine[] = "Orvenda Portable SSD";
inline constexpr const char* kPortableModels[9] = {"V1",     "V2",    "V3",    "V4",    "Morvel",
                                                   "Ruvask", "Velmo", "Zaphe", "Kestan"};

// Drives made for other makers' computers begin with this; the part number goes on behind it.
inline constexpr char kOemPrefix[] = "ORVENDA AA";

// Its link has two lanes of PCI Express 5.0, or four of 4.0. So have its variants.
inline constexpr char kTwoFormLink[] = "Orvenda SSD 902";

}  // namespace product
