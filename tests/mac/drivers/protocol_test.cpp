// What both drivers have in common: who is admitted, and which calls reach a method.

#include <gtest/gtest.h>

#include "requests.h"

namespace {

using mac::IOReturn;

// Team and identifier must both fit: the right team with another identifier is refused, and so is
// the right identifier with another team. The factory reset program passes at the USB driver and
// not at the Thunderbolt driver, so each row names two results.
TEST(DriverProtocol, AdmitsTheMakersProgramsOnly) {
  ServiceOn mac({"usb-sata", "thunderbolt"});
  struct {
    const char *team, *identifier;
    IOReturn usb, thunderbolt;
  } const cases[] = {
      {product::kSigningTeam, product::kServiceIdentifier, mac::kIOReturnSuccess,
       mac::kIOReturnSuccess},
      {product::kSigningTeam, product::kFactoryResetIdentifier, mac::kIOReturnSuccess,
       mac::kIOReturnNotPermitted},
      {product::kSigningTeam, "com.orvenda.other", mac::kIOReturnNotPermitted,
       mac::kIOReturnNotPermitted},
      {"AAAAAAAAAA", product::kServiceIdentifier, mac::kIOReturnNotPermitted,
       mac::kIOReturnNotPermitted},
      {"", "", mac::kIOReturnNotFound, mac::kIOReturnNotFound},
  };
  for (const auto& c : cases) {
    // The identity has to be set before the connections are opened, since Open is where it is
    // judged.
    control::SetIdentity(c.team, c.identifier);
    mac::io_connect_t usb, thunderbolt;
    EXPECT_EQ(Open(kUsbDriver, usb), c.usb) << c.team << " " << c.identifier;
    EXPECT_EQ(Open(kThunderboltDriver, thunderbolt), c.thunderbolt) << c.team << c.identifier;
  }
}

TEST(DriverProtocol, TakesNothingButWholeRecords) {
  ServiceOn mac({"usb-sata", "thunderbolt"});
  for (const char* driver : {kUsbDriver, kThunderboltDriver}) {
    mac::io_connect_t connection;
    ASSERT_EQ(Open(driver, connection), mac::kIOReturnSuccess);
    // Larger than the longest size tried, 81, so that a wrong size can't run over the end of the
    // test's own memory.
    Bytes record(96);
    // A record has 80 bytes. Each pair has one size wrong, by a single byte or by being 0, while
    // the other is right.
    for (auto [in, out] : {std::pair(79, 80), {81, 80}, {80, 79}, {80, 81}, {0, 80}}) {
      // The call takes the output size by pointer and may change it, so it is set anew for each
      // pair.
      std::size_t size = out;
      EXPECT_EQ(mac::IOConnectCallMethod(connection, kSendRequest, record.data(), in, record.data(),
                                         &size),
                mac::kIOReturnBadArgument)
          << driver << " " << in << " " << out;
    }
    EXPECT_EQ(mac::IOConnectCallMethod(connection, 2, nullptr, 0, nullptr, nullptr),
              mac::kIOReturnUnsupported);
  }
}

TEST(DriverProtocol, OnlyTheUsbClientClosesItself) {
  ServiceOn mac({"usb-sata", "thunderbolt"});
  auto close = [](const mac::io_connect_t& connection) {
    return mac::IOConnectCallMethod(connection, kCloseClient, nullptr, 0, nullptr, nullptr);
  };
  mac::io_connect_t usb, thunderbolt;
  Open(kUsbDriver, usb);
  Open(kThunderboltDriver, thunderbolt);
  // An unknown selector is answered in the same way, so to this driver closing is no method at
  // all.
  EXPECT_EQ(close(thunderbolt), mac::kIOReturnUnsupported);
  EXPECT_EQ(close(usb), mac::kIOReturnSuccess);
  // Six zero bytes are TEST UNIT READY, which moves no data. The error therefore comes from the
  // closed client and not from a buffer.
  _SCSI_COMMAND request = Request({0, 0, 0, 0, 0, 0});
  EXPECT_EQ(Call(usb, request), mac::kIOReturnInternalError);
}

}  // namespace
