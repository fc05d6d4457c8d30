// The USB driver in front of a modelled drive.

#include <gmock/gmock.h>

#include <cstring>

#include "mac/kernel.h"
#include "requests.h"

namespace {

using testing::Each;

// INQUIRY, with 96 as the allocation length in byte 4. The drive sends no more than that, however
// long the caller's buffer is.
const Bytes kInquiry = {0x12, 0, 0, 0, 96, 0};
// An operation code that the drive refuses with 5/20/00. It moves no data, so it suits tests that
// only need a command to get through.
const Bytes kUnknown = {0xC0, 0, 0, 0, 0, 0};
// ATA PASS-THROUGH (16) with IDENTIFY DEVICE.
const Bytes kIdentify = {0x85, 4 << 1, 0x0E, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0xEC, 0};

TEST(UsbDriver, CarriesCommandsAndTheirAnswers) {
  ServiceOn mac({"usb-sata"});
  Bytes data(512, 0xEE);
  _SCSI_COMMAND inquiry = Request(kInquiry, kDataFromDevice, data);
  ASSERT_EQ(Send(kUsbDriver, inquiry), mac::kIOReturnSuccess);
  EXPECT_EQ(inquiry.status, 0);
  // INQUIRY data has the vendor in the eight bytes from 8 on. Seven are compared.
  EXPECT_EQ(std::string(data.begin() + 8, data.begin() + 15), product::kMaker);
  // The drive sent 96 of 512 bytes. The driver clears the other 416, so the 0xEE must be gone.
  EXPECT_THAT(Bytes(data.begin() + 96, data.end()), Each(0)) << "where the drive sent nothing";

  _SCSI_COMMAND refused = Request(kUnknown);
  // The call succeeds because the command was carried. That the drive refused it shows in status
  // and sense alone.
  ASSERT_EQ(Send(kUsbDriver, refused), mac::kIOReturnSuccess);
  EXPECT_EQ(Sense(refused), "02: 5/20/00");

  // The status register lies beyond the sense that is fetched, and is filled in.
  _SCSI_COMMAND identify = Request(kIdentify, kDataFromDevice, data);
  ASSERT_EQ(Send(kUsbDriver, identify), mac::kIOReturnSuccess);
  EXPECT_EQ(identify.status, 2);
  // The ATA status descriptor starts at byte 8 with its code, 0x09. Its last byte, 8 + 13 = 21, is
  // the status register.
  EXPECT_EQ(identify.sense[8], 0x09);
  EXPECT_EQ(identify.sense[21], 0x41);
  // IDENTIFY data ends with the signature 0xA5 and a checksum. The data has arrived although the
  // status is 2.
  EXPECT_EQ(data[510], 0xA5);
}

TEST(UsbDriver, RefusesWhatItCannotSend) {
  ServiceOn mac({"usb-sata"});
  constexpr mac::IOReturn kCommonError = 0xE0000001;
  Bytes data(512);
  // Each case copies this record and spoils one field, so the code can be put down to that field.
  const _SCSI_COMMAND good = Request(kInquiry, kDataFromDevice, data);
  struct {
    const char* fault;
    void (*spoil)(_SCSI_COMMAND&);
    mac::IOReturn code;
  } const cases[] = {
      {"no length", [](_SCSI_COMMAND& r) { r.length = 0; }, kCommonError},
      {"no buffer", [](_SCSI_COMMAND& r) { r.buffer = 0; }, mac::kIOReturnNoMemory},
      {"too long", [](_SCSI_COMMAND& r) { r.length = kLongestUsbRequest + 1; },
       mac::kIOReturnBadArgument},
      {"8 bytes", [](_SCSI_COMMAND& r) { r.cdbLength = 8; }, mac::kIOReturnBadArgument},
      {"14 bytes", [](_SCSI_COMMAND& r) { r.cdbLength = 14; }, mac::kIOReturnBadArgument},
      {"no such direction", [](_SCSI_COMMAND& r) { r.direction = 3; }, mac::kIOReturnInternalError},
  };
  for (const auto& c : cases) {
    _SCSI_COMMAND request = good;
    c.spoil(request);
    // Taken after the spoiling. A request that isn't sent must come back byte for byte, without a
    // status that a caller could take for the drive's answer.
    const _SCSI_COMMAND before = request;
    EXPECT_EQ(Send(kUsbDriver, request), c.code) << c.fault;
    EXPECT_EQ(std::memcmp(&request, &before, sizeof request), 0) << c.fault;
  }
}

TEST(UsbDriver, DriveThatLeavesOrSleepsIsNoSuccess) {
  ServiceOn mac({"usb-sata"});
  Bytes data(96, 0xEE);
  _SCSI_COMMAND request = Request(kInquiry, kDataFromDevice, data);

  Macctl("power usb-sata 0");
  EXPECT_EQ(Send(kUsbDriver, request), mac::kIOReturnNoPower);
  Macctl("power usb-sata 2");
  EXPECT_EQ(Send(kUsbDriver, request), mac::kIOReturnSuccess);

  // The successful read has overwritten the buffer, so the pattern is needed again to show that
  // the failed one doesn't touch it.
  std::fill(data.begin(), data.end(), 0xEE);
  Macctl("fault drive.gone usb-sata");
  // The first request after the fault fails with a general error. The next one finds no device any
  // more.
  EXPECT_EQ(Send(kUsbDriver, request), mac::kIOReturnError);
  EXPECT_THAT(data, Each(0xEE)) << "a failed read leaves the caller's memory";
  EXPECT_EQ(Send(kUsbDriver, request), mac::kIOReturnNoDevice);
  EXPECT_EQ(mac::kernel::LiveObjects(), 0u);
}

TEST(UsbDriver, TakesTheDriveFromTheSystemsDriver) {
  using namespace mac::kernel;
  ServiceOn mac({"usb-sata"});
  // The other driver is attached and started on the same nub before ours is opened, as it would be
  // on a running system.
  Owned<IOSCSIPeripheralDeviceNub> nub(NubOf("usb-sata"));
  Owned<IOSCSIPeripheralDeviceType00> other(new IOSCSIPeripheralDeviceType00);
  ASSERT_TRUE(other->attach(nub.get()) && other->start(nub.get()));
  _SCSI_COMMAND request = Request(kUnknown);
  EXPECT_EQ(Send(kUsbDriver, request), mac::kIOReturnSuccess);
  // Without a provider it is no longer attached: opening our driver has pushed it off the nub.
  EXPECT_EQ(other->getProvider(), nullptr);
}

TEST(UsbDriver, ScoresForTheMakersDrives) {
  using namespace mac::kernel;
  ServiceOn mac({"usb-sata"});
  mac::io_connect_t loaded;
  // Kept open for the whole test, so that the driver's class can be allocated by name in `score`.
  ASSERT_EQ(Open(kUsbDriver, loaded), mac::kIOReturnSuccess);
  Owned<IOSCSIPeripheralDeviceNub> nub(NubOf("usb-sata"));
  const mac::Value device = mac::IORegistryEntryCreateCFProperties(
      mac::IOServiceGetMatchingService(mac::IOServiceMatching("IOUSBHostDevice")));
  // The numbers come from the modelled drive itself, so the test doesn't depend on which ones it
  // has.
  const std::uint64_t vendor = device["idVendor"].asUInt(), product = device["idProduct"].asUInt();

  // Builds the personality from the inside out: the numbers form one entry, "drive", of the
  // dictionary "Identifiers". Each dictionary takes over its members, so only the outermost needs
  // an owner here.
  auto score = [&](std::map<std::string, std::uint64_t> numbers) {
    OSDictionary::Members entry, identifiers, personality;
    for (auto [key, number] : numbers) entry[key].reset(new OSNumber(number));
    identifiers["drive"].reset(new OSDictionary(std::move(entry)));
    personality["Identifiers"].reset(new OSDictionary(std::move(identifiers)));
    Owned<OSDictionary> properties(new OSDictionary(std::move(personality)));
    Owned<OSObject> object(allocClassWithName(kUsbDriver));
    auto* driver = OSDynamicCast<IOService>(object.get());
    // A starting score that probe leaves alone when nothing matches, so 1000 in the results means
    // no match.
    std::int32_t score = 1000;
    // The order matters: init supplies the personality, attach the nub, and probe reads both. The
    // detach undoes the attach before the object is released.
    driver->init(properties.get());
    driver->attach(nub.get());
    // probe answers the driver even without a match, so the score alone tells the cases apart.
    EXPECT_EQ(driver->probe(nub.get(), &score), driver);
    driver->detach(nub.get());
    return score;
  };
  EXPECT_EQ(score({{"VendorID", vendor}, {"ProductID", product}}), 80000);
  EXPECT_EQ(score({{"VendorID", vendor}, {"ProductID_1TB", product}}), 80000);
  // A ProductID that doesn't fit isn't made good by a fitting ProductID_1TB. A product without a
  // vendor doesn't count either.
  EXPECT_EQ(score({{"VendorID", vendor}, {"ProductID", 1}, {"ProductID_1TB", product}}), 1000);
  EXPECT_EQ(score({{"ProductID", product}}), 1000);
}

}  // namespace
