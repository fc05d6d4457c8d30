// The SMART plug-ins of internal drives.
#include "mac/smart.h"

#include <gmock/gmock.h>

#include "Dev/Foun/ProductData/drives.h"
#include "mac/machine/copy.h"
#include "tests/support/macctl.h"

namespace {

// Reads SMART and identify data from simulated internal drives in the order a disk program must
// follow: find the service by its capability key, create a plug-in of the matching type, then
// query it for the interface that does the reading. The ATA and the NVMe path run side by side, so
// that mixing their types can be checked. One page buffer serves all the reads.
mac::io_service_t Service(const char* key) {
  return mac::IOServiceGetMatchingService(mac::Value::dictionary({{key, true}}));
}

}  // namespace

TEST(Smart, EachServiceHasItsPlugIn) {
  mac::control::TestMachine machine({"sata"});
  const auto sata = Service("SMART Capable"), nvme = Service("NVMe SMART Capable");
  mac::IOCFPlugInInterface ataPlugIn, nvmePlugIn, none;
  auto create = [](const mac::io_service_t& service, const char* type,
                   mac::IOCFPlugInInterface& plugIn) {
    return mac::IOCreatePlugInInterfaceForService(service, type, mac::kIOCFPlugInInterfaceID,
                                                  plugIn);
  };
  // A SATA service does not offer the NVMe type, which is told apart from having no service at
  // all.
  EXPECT_EQ(create(sata, mac::kIONVMeSMARTUserClientTypeID, none), mac::kIOReturnUnsupported);
  EXPECT_EQ(create({}, mac::kIONVMeSMARTUserClientTypeID, none), mac::kIOReturnNoDevice);
  ASSERT_EQ(create(sata, mac::kIOATASMARTUserClientTypeID, ataPlugIn), mac::kIOReturnSuccess);
  ASSERT_EQ(create(nvme, mac::kIONVMeSMARTUserClientTypeID, nvmePlugIn), mac::kIOReturnSuccess);

  mac::IOATASMARTInterface ata;
  mac::IONVMeSMARTInterface raw;
  // The plug-in repeats the check of the type: one made for ATA does not hand out the NVMe
  // interface.
  EXPECT_EQ(ataPlugIn.QueryInterface(mac::kIONVMeSMARTInterfaceID, raw), mac::kIOReturnUnsupported);
  ASSERT_EQ(ataPlugIn.QueryInterface(mac::kIOATASMARTInterfaceID, ata), mac::kIOReturnSuccess);
  ASSERT_EQ(nvmePlugIn.QueryInterface(mac::kIONVMeSMARTInterfaceID, raw), mac::kIOReturnSuccess);

  // Taken after the plug-ins are made and compared after the last read, so it covers the reads
  // alone.
  const mac::machine::Mark before = mac::machine::CurrentMark();
  std::string page(4096, '\0');
  ASSERT_EQ(raw.GetIdentifyData(page.data(), 0), mac::kIOReturnSuccess);
  // In NVMe identify data the model text begins at byte 24 and is padded, hence the comparison of
  // its start only.
  EXPECT_THAT(page.substr(24), testing::StartsWith(product::IdentityOf("system").model));
  // The last argument counts four-byte words less one: 127 stands for 128 words, or 512 bytes.
  ASSERT_EQ(raw.GetLogPage(page.data(), 2, 127), mac::kIOReturnSuccess);
  // The temperature is in bytes 1 and 2, low byte first: 311 is 55 + 256 * 1. The cast keeps a low
  // byte above 127 from turning negative.
  EXPECT_EQ(static_cast<unsigned char>(page[1]) + 256 * page[2], 273 + 38) << "kelvin";

  std::uint32_t length = 0;
  ASSERT_EQ(ata.GetATAIdentifyData(page.data(), 512, &length), mac::kIOReturnSuccess);
  EXPECT_EQ(length, 512u);
  // Swapping each pair of characters back gives "Orvenda " from byte 54 on.
  EXPECT_EQ(page.substr(54, 8), "rOevdn a") << "ATA texts are swapped by pairs";
  EXPECT_EQ(ata.SMARTReadData(page.data()), mac::kIOReturnSuccess);
  EXPECT_EQ(ata.SMARTReadDataThresholds(page.data()), mac::kIOReturnSuccess);

  EXPECT_TRUE(mac::machine::CurrentMark() == before) << "who only reads writes nothing";

  Macctl("detach sata");
  // The interface outlives its drive and reports the loss instead of failing in some other way.
  EXPECT_EQ(ata.SMARTReadData(page.data()), mac::kIOReturnNoDevice);
}
