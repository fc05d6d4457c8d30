// What the runtime asks of a driver, and what callers get from it.

#include <gmock/gmock.h>

#include <thread>

#include "mac/control/control.h"
#include "mac/kernel.h"
#include "probe_driver.h"
#include "tests/support/macctl.h"

namespace {

namespace control = mac::control;
using mac::control::TestMachine;
using testing::ElementsAre;
using testing::IsEmpty;

class KernelRuntime : public testing::Test {
 protected:
  KernelRuntime() { probe::Install(); }

  static mac::IOReturn Call(const mac::io_connect_t& connection, std::uint64_t& record,
                            std::uint32_t selector = 0) {
    std::size_t size = sizeof record;
    return mac::IOConnectCallMethod(connection, selector, &record, sizeof record, &record, &size);
  }

  TestMachine machine{{"usb-sata"}};
};

TEST_F(KernelRuntime, DriverLivesAsLongAsItsDrive) {
  mac::io_connect_t connection;
  ASSERT_EQ(probe::Open(connection), mac::kIOReturnSuccess);
  EXPECT_THAT(probe::TakeCalls(),
              ElementsAre("driver init", "driver attach", "driver probe", "driver detach",
                          "driver attach", "driver start", "client attach", "client start"));
  connection = {};
  EXPECT_THAT(probe::TakeCalls(),
              ElementsAre("client clientClose", "client willTerminate", "client stop",
                          "client detach", "client finalize", "client free"));

  ASSERT_EQ(probe::Open(connection), mac::kIOReturnSuccess);
  EXPECT_THAT(probe::TakeCalls(), ElementsAre("client attach", "client start"));
  Macctl("detach usb-sata");
  std::uint64_t record = 0;
  EXPECT_EQ(Call(connection, record), mac::kIOReturnNoDevice);
  EXPECT_THAT(probe::TakeCalls(),
              ElementsAre("driver willTerminate", "client willTerminate", "client stop",
                          "client detach", "client finalize", "driver stop", "driver detach",
                          "driver finalize", "driver free"));
  connection = {};
  EXPECT_THAT(probe::TakeCalls(), ElementsAre("client free"));
  EXPECT_EQ(mac::kernel::LiveObjects(), 0u);
}

TEST_F(KernelRuntime, DriverThatCannotServeIsUnsupported) {
  mac::io_connect_t connection;
  for (bool* part : {&probe::probes, &probe::starts}) {
    *part = false;
    EXPECT_EQ(probe::Open(connection), mac::kIOReturnUnsupported);
    *part = true;
    EXPECT_EQ(mac::kernel::LiveObjects(), 0u);
  }
  Macctl("set extensions /nowhere");
  EXPECT_EQ(probe::Open(connection), mac::kIOReturnUnsupported);
  EXPECT_FALSE(connection);
}

TEST_F(KernelRuntime, FailedCallLeavesTheRecord) {
  mac::io_connect_t connection;
  ASSERT_EQ(probe::Open(connection), mac::kIOReturnSuccess);
  mac::IOReturn code = mac::kIOReturnTimeout;
  probe::method = [&code](void* in, void* out) {
    *static_cast<std::uint64_t*>(in) = 1;  // drivers write into their input, too
    *static_cast<std::uint64_t*>(out) = 2;
    return code;
  };
  std::uint64_t record = 7;
  EXPECT_EQ(Call(connection, record), mac::kIOReturnTimeout);
  EXPECT_EQ(record, 7u);
  code = mac::kIOReturnSuccess;
  EXPECT_EQ(Call(connection, record), mac::kIOReturnSuccess);
  EXPECT_EQ(record, 2u);
  EXPECT_EQ(Call(connection, record, 1), mac::kIOReturnUnsupported);
}

TEST_F(KernelRuntime, RunningCallKeepsItsDriver) {
  mac::io_connect_t connection;
  ASSERT_EQ(probe::Open(connection), mac::kIOReturnSuccess);
  probe::TakeCalls();
  probe::method = [](void*, void*) {
    Macctl("detach usb-sata");
    std::thread([] {  // another thread notices
      mac::io_connect_t other;
      EXPECT_EQ(mac::IOServiceOpen(probe::Entry(), 0, other), mac::kIOReturnNoDevice);
      mac::kernel::LiveObjects();
    })
        .join();
    EXPECT_THAT(probe::TakeCalls(), ElementsAre("driver willTerminate", "client willTerminate"));
    return mac::kIOReturnSuccess;
  };
  std::uint64_t record = 0;
  EXPECT_EQ(Call(connection, record), mac::kIOReturnSuccess);
  EXPECT_THAT(probe::TakeCalls(), testing::Contains("driver free"));
}

TEST_F(KernelRuntime, DriverHearsOfItsPowerBeforeTheNextCall) {
  mac::io_connect_t connection;
  ASSERT_EQ(probe::Open(connection), mac::kIOReturnSuccess);
  probe::method = [](void*, void*) { return mac::kIOReturnSuccess; };
  std::uint64_t record = 0;
  probe::TakeCalls();
  Call(connection, record);
  EXPECT_THAT(probe::TakeCalls(), IsEmpty()) << "starts with the highest state";
  Macctl("power usb-sata 0");
  Call(connection, record);
  Call(connection, record);
  EXPECT_THAT(probe::TakeCalls(), ElementsAre("driver setPowerState 0"));
}

TEST_F(KernelRuntime, OneDriverPerNub) {
  using namespace mac::kernel;
  Owned<IOSCSIPeripheralDeviceNub> nub(NubOf("usb-sata"));
  ASSERT_TRUE(nub);
  Owned<IOSCSIPeripheralDeviceType00> first(new IOSCSIPeripheralDeviceType00);
  ASSERT_TRUE(first->attach(nub.get()) && first->start(nub.get()));
  mac::io_connect_t connection;
  EXPECT_EQ(probe::Open(connection), mac::kIOReturnUnsupported);
  first->stop(nub.get());
  EXPECT_EQ(probe::Open(connection), mac::kIOReturnSuccess);
}

TEST_F(KernelRuntime, FaultsStopAtTheDoor) {
  mac::io_connect_t connection;
  Macctl("fault client.open usb-sata code=0xE00002D5");
  EXPECT_EQ(probe::Open(connection), mac::kIOReturnBusy);
  EXPECT_THAT(probe::TakeCalls(), IsEmpty());
}

}  // namespace
