// Which drives the plug-in serves, and with which object.

#include "Dev/ZOR/ZORCommon/factory.h"

#include "Dev/ZOR/ZORCommon/index_detail.h"
#include "mac/drives/firmware.h"
#include "tests/support/portable_drive.h"
#include "tests/support/service.h"

namespace {

// Each object knows its drive: the drives refuse what is made for another model.
TEST(PortablePlugIn, HasTheRightObjectForEveryDriveOnUsb) {
  // The order matters, as the place in the list gives each drive its number below.
  const std::vector<std::string> drives = {"usb-sata", "usb-sata-legacy", "morvel",
                                           "usb-nvme", "usb-nvme-finger", "zaphe"};
  const Service service(drives);
  for (size_t i = 0; i < drives.size(); ++i) {
    SCOPED_TRACE(drives[i]);
    const std::string digit = std::to_string(i + 1);
    // The third drive, "morvel", gets rbuf=12345673 and bridgeType=3, so an object that talks to
    // another drive returns the wrong digit. This holds for up to nine drives; a tenth would add
    // two digits.
    Macctl("drive " + drives[i] + " rbuf=1234567" + digit + " bridgeType=" + digit);
    const Portable portable = Ready(service.Make<ISIL_PortableSSD>(drives[i]));

    unsigned rbuf = 0;
    EXPECT_EQ(portable->GetRbuf(rbuf), 1);
    EXPECT_EQ(rbuf, 0x12345670 + i + 1);
    unsigned short type = 0;
    EXPECT_EQ(portable->GetBridgeASICType(type), 1);
    EXPECT_EQ(type, i + 1);
    Bytes image = mac::drives::MakeFirmware({1, 2, 3}, 4096);
    EXPECT_EQ(portable->WriteBridgeFirmware(image), 1);

    EXPECT_EQ(portable->ShadowAreaBegin(1 << 20, true), 1);
    // The buffer has the size that this object asks for, which needn't be the same for all models.
    Bytes chunk(portable->GetChunkSize());
    EXPECT_EQ(portable->ShadowAreaWrite(0, chunk), 1);
  }
}

// With USB_SATA this path is taken even if the detail is no JSON at all, while "entry_id:1"
// depends on what the detail says.
constexpr char kMakers[] = "PROD_RIRA&Ven_Orvenda,entry_id:1,disk_num:3";

TEST(PortablePlugIn, TakesWhatIsItsOwn) {
  ISILCObjFact* made = nullptr;
  ASSERT_EQ(CreateNewObject(&made), 1);
  // Takes over the factory that CreateNewObject made, so that it is released at the end of the
  // test.
  const Owned<ISILCObjFact> factory(made);
  AtaDevIndexDetail detail;
  detail.SetPT(AtaDevIndexDetail::PT_SAT);
  const std::string sata = detail.ToStr();
  detail.SetPT(AtaDevIndexDetail::PT_SNT);
  const std::string nvme = detail.ToStr();
  constexpr auto kOf = kInterfacePortableSsd;
  // isTaken is the answer of _CanHandle, isServed whether _CreateImp makes an object once the
  // factory is ready. A request can be taken and still not served, such as USB_NVME with the
  // detail "{}".
  const struct {
    const char* interface;
    DeviceInterface::eIntfType type;
    std::string path, detail;
    bool isTaken, isServed;
  } requests[] = {
      {kOf, DeviceInterface::USB_SATA, "entry_id:1", sata, true, true},
      {kOf, DeviceInterface::USB_SATA, kMakers, nvme, true, false},
      {kOf, DeviceInterface::USB_SATA, kMakers, "no JSON", true, false},
      {kOf, DeviceInterface::USB_SATA, "entry_id:1", "[1]", false, false},
      {kOf, DeviceInterface::USB_SATA, "entry_id:1", R"({"VER":1,"PT_TYPE":"1"})", false, false},
      {kOf, DeviceInterface::USB_SATA, "entry_id:1", R"({"PT_TYPE":1})", true, false},
      {kOf, DeviceInterface::USB_NVME, kMakers, nvme, true, true},
      {kOf, DeviceInterface::USB_NVME, kMakers, "{}", true, false},
      {kOf, DeviceInterface::USB_NVME, "ven_orvenda", nvme, false, false},
      {kOf, DeviceInterface::NVME, kMakers, nvme, true, false},
      {kInterfaceDevInfo, DeviceInterface::USB_NVME, kMakers, nvme, false, false},
  };
  // The unready pass has to come first, as nothing here undoes Init. Until then _CanHandle already
  // gives its final answers, but _CreateImp makes nothing.
  for (const bool isReady : {false, true}) {
    ASSERT_TRUE(!isReady || factory->Init());
    for (const auto& request : requests) {
      SCOPED_TRACE(request.path + " " + request.detail);
      DevIndex index;
      index.interfaceType = request.type;
      index.devicePath = request.path;
      index.detail = request.detail;
      EXPECT_EQ(factory->_CanHandle(&index, request.interface), request.isTaken);
      // Starts as a pointer that isn't null, so that a refusal has to clear it. Were it left
      // alone, the check for null below would fail.
      void* object = &index;
      EXPECT_EQ(factory->_CreateImp(&object, &index, request.interface),
                isReady && request.isServed);
      // Owns what was made, so each object is gone before the next request.
      const Portable portable(static_cast<ISIL_PortableSSD*>(object));
      EXPECT_EQ(portable != nullptr, isReady && request.isServed);
    }
  }
}

}  // namespace
