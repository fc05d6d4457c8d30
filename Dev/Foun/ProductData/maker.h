// The maker: names, identifiers and the team for which programs are signed.
//
// The product data are plain tables that include nothing. Libraries, drivers and modelled drives
// read them alike.
#pragma once

namespace product {

inline constexpr char kMaker[] = "Orvenda";
inline constexpr char kMakerLower[] = "orvenda";
inline constexpr char kSigningTeam[] = "Q7TZ4K2RWN";

// Programs that the portable-drive drivers admit.
inline constexpr char kServiceIdentifier[] = "com.orvenda.talveronsvc";
inline constexpr char kFactoryResetIdentifier[] = "com.orvenda.Ostrelin";

// The maker's controllers on the PCI bus.
inline constexpr unsigned short kPciVendor = 0xF1D6;
inline constexpr unsigned short kNvmeControllerDevice = 0xA901;
inline constexpr unsigned short kThunderboltControllerDevice = 0xA90B;

}  // namespace product
