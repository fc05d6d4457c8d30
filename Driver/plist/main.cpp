// Prints the property list of a kernel extension: what it is, and which drives it is for.
// Usage: driver-plist EXTENSION VERSION

#include <cstdio>
#include <cstring>
#include <initializer_list>
#include <iterator>
#include <utility>

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/ProductData/usb_ids.h"

namespace {

void PrintTexts(std::initializer_list<std::pair<const char*, const char*>> texts) {
  for (auto [key, text] : texts) std::printf("<key>%s</key><string>%s</string>\n", key, text);
}

void PrintIdentifiers(int vendor, int firstPlace) {
  for (std::size_t i = firstPlace; i < std::size(product::kPortableProducts); ++i) {
    const int product = product::kPortableProducts[i];
    std::printf(
        "<key>%04X:%04X</key><dict><key>VendorID</key><integer>%d</integer>"
        "<key>ProductID</key><integer>%d</integer></dict>\n",
        vendor, product, vendor, product);
  }
}

// Readers of NVMe SD cards are sold by several makers, with the same product numbers.
void PrintUsbPersonality() {
  PrintTexts({{"IOClass", "com_orvenda_driver_Talveron"},
              {"IOProviderClass", "IOSCSIPeripheralDeviceNub"}});
  std::printf("<key>Identifiers</key>\n<dict>\n");
  PrintIdentifiers(product::kUsbVendor, 0);
  for (int vendor : product::kReaderVendors) PrintIdentifiers(vendor, product::kFirstReader);
  std::printf("</dict>\n");
}

void PrintThunderboltPersonality() {
  char match[16];
  std::snprintf(match, sizeof match, "0x%04X%04X", product::kThunderboltControllerDevice,
                product::kPciVendor);
  PrintTexts({{"IOClass", "com_orvenda_driverX_Talveron"},
              {"IOProviderClass", "IOPCIDevice"},
              {"IOPCIMatch", match}});
}

struct Extension {
  const char *name, *identifier;
  void (*printPersonality)();
};
constexpr Extension kExtensions[] = {
    {"usbportdriver", "com.orvenda.driver.Talveron", PrintUsbPersonality},
    {"tbportdriver", "com.orvenda.talveronpssd.driverX", PrintThunderboltPersonality},
};

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) return 2;
  for (const Extension& extension : kExtensions) {
    if (std::strcmp(extension.name, arguments[1]) != 0) continue;
    std::printf("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plist version=\"1.0\">\n<dict>\n");
    PrintTexts({{"CFBundleIdentifier", extension.identifier},
                {"CFBundleExecutable", extension.name},
                {"CFBundleName", extension.name},
                {"CFBundlePackageType", "KEXT"},
                {"CFBundleVersion", arguments[2]}});
    std::printf("<key>IOKitPersonalities</key>\n<dict>\n<key>%s</key>\n<dict>\n", extension.name);
    extension.printPersonality();
    std::printf("</dict>\n</dict>\n</dict>\n</plist>\n");
    return 0;
  }
  return 2;
}
