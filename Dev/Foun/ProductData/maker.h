// The maker: names, identifiers and the team for which programs are signed.
//
// The product data are plain tables that include no more than the standard library. Libraries,
// drivers and modelled drives read them alike.
//
// All names follow one scheme. A drive is called after its kind and a word of ours, or the smallest
// number that a rule on names wants: "Portable SSD Kestan", "SSD 901". Variants count on ("Teva
// 2"). A revision is three letters of the name, three digits for the variant and two for the
// version: "KES00101" is followed by "KES00102". Codes and identifiers count up.
#pragma once

#include <string>

namespace product {

inline constexpr char kMaker[] = "Orvenda";
inline constexpr char kMakerLower[] = "orvenda";
inline constexpr char kSigningTeam[] = "Q7TZ4K2RWN";

// The identifier under which the build signs a library or program: that of "libdashfeat.dylib" is
// "com.orvenda.dashfeat".
inline std::string CodeIdentifier(const std::string& file) {
  const std::string name = file.substr(0, file.rfind('.'));
  return "com.orvenda." + name.substr(name.rfind("lib", 0) == 0 ? 3 : 0);
}

// Programs that the portable-drive drivers admit.
inline constexpr char kServiceIdentifier[] = "com.orvenda.talveronsvc";
inline constexpr char kFactoryResetIdentifier[] = "com.orvenda.Ostrelin";

// The maker's controllers on the PCI bus.
inline constexpr unsigned short kPciVendor = 0xF1D6;
inline constexpr unsigned short kNvmeControllerDevice = 0x1001;
inline constexpr unsigned short kThunderboltControllerDevice = 0x1002;

}  // namespace product
