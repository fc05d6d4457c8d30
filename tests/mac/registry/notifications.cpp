// Notices of devices that come and go.
#include <gmock/gmock.h>

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/ProductData/usb_ids.h"
#include "mac/registry.h"
#include "tests/support/macctl.h"
#include "tests/support/run_loop.h"

using namespace testing;
using mac::control::TestMachine;

namespace {

using Calls = std::vector<std::vector<std::string>>;  // what each callback drained

const char* UsbNameOf(const char* drive) { return product::IdentityOf(drive).usbProduct; }

// Takes the iterator by reference because reading it to the end is what arms its notification;
// until then further devices are added to it and no callback comes.
std::vector<std::string> Drain(mac::io_iterator_t& iterator) {
  std::vector<std::string> products;
  while (auto entry = mac::IOIteratorNext(iterator)) {
    products.push_back(mac::IORegistryEntryCreateCFProperty(entry, "USB Product Name").asString());
  }
  return products;
}

// Holds one machine, one port on one run loop, and the matching dictionary that a test may alter
// between registrations. Members are destroyed in reverse order, so the port ends before the loop
// and the machine it depends on.
class Notifications : public Test {
 protected:
  TestMachine machine{{"sata"}};
  Loop loop;
  mac::IONotificationPortRef port = mac::IONotificationPortCreate();
  mac::io_iterator_t iterator;
  mac::Value devices = mac::IOServiceMatching("IOUSBHostDevice");

  void SetUp() override {
    mac::CFRunLoopAddSource(loop.Ref(), mac::IONotificationPortGetRunLoopSource(port));
  }
  // Each callback adds one list to calls, so the outer size counts callbacks and the inner lists
  // show what came together. The result lands in the shared iterator, which the test must drain to
  // arm the registration.
  void Listen(const char* type, Calls& calls) {
    ASSERT_EQ(
        mac::IOServiceAddMatchingNotification(
            port, type, devices,
            [&](mac::io_iterator_t& found) { loop.Note([&] { calls.push_back(Drain(found)); }); },
            iterator),
        mac::kIOReturnSuccess);
  }
};

}  // namespace

TEST_F(Notifications, OneCallForOneChangeAfterTheIteratorWasDrained) {
  Macctl("attach flash");
  Calls come, gone;
  Listen(mac::kIOPublishNotification, come);
  // The next Listen overwrites the member, so this copy keeps the first iterator for draining
  // later.
  auto present = iterator;
  Listen(mac::kIOTerminatedNotification, gone);  // the first registration outlives its iterator
  EXPECT_THAT(Drain(iterator), IsEmpty());

  // A second listener, for interfaces, marks the moment when the arrival has been delivered.
  // Without it an empty list could simply mean that the notice is still on its way.
  bool heard = false;
  mac::io_iterator_t others;
  mac::IOServiceAddMatchingNotification(
      port, mac::kIOPublishNotification, mac::IOServiceMatching("IOUSBHostInterface"),
      [&](mac::io_iterator_t&) { loop.Note([&] { heard = true; }); }, others);
  Drain(others);
  Macctl("attach usb-sata");  // waits: the first iterator has not been drained
  ASSERT_TRUE(loop.Until([&] { return heard; }));
  EXPECT_THAT(come, IsEmpty());
  // The undrained iterator has gathered the later drive as well. Draining it now arms the first
  // registration for the next change.
  EXPECT_THAT(Drain(present), ElementsAre(UsbNameOf("flash"), UsbNameOf("usb-sata")));

  // Two drives in one command are one change, so one callback brings both names.
  Macctl("attach morvel zaphe");
  ASSERT_TRUE(loop.Until([&] { return !come.empty(); }));
  EXPECT_THAT(come, ElementsAre(ElementsAre(UsbNameOf("morvel"), UsbNameOf("zaphe"))));

  Macctl("detach morvel");
  ASSERT_TRUE(loop.Until([&] { return !gone.empty(); }));
  EXPECT_THAT(gone, ElementsAre(ElementsAre(UsbNameOf("morvel")))) << "known when it has left";
}

TEST_F(Notifications, TheDictionaryIsCopiedAndEveryKeyCounts) {
  const mac::Value flashDrive = product::kFlashProduct;
  devices.set("idProductArray", mac::Value::array({flashDrive}));
  Calls flash, others;
  Listen(mac::kIOPublishNotification, flash);
  Drain(iterator);
  // The first registration must go on matching the flash drive although the dictionary now names
  // another product. Each list then holds its own drive and not the other.
  devices.set("idProductArray", mac::Value::array({product::kCardReaders[0][0]}));
  Listen(mac::kIOPublishNotification, others);
  Drain(iterator);
  Macctl("attach flash");
  Macctl("attach sd-card");
  ASSERT_TRUE(loop.Until([&] { return !others.empty() && !flash.empty(); }));
  EXPECT_THAT(flash, ElementsAre(ElementsAre(UsbNameOf("flash"))));
  EXPECT_THAT(others, ElementsAre(ElementsAre(UsbNameOf("sd-card"))));
}

TEST_F(Notifications, TheEndOfAPortWaitsForItsCallback) {
  std::atomic<int> begun{0}, ended{0};
  mac::IOServiceAddMatchingNotification(
      port, mac::kIOPublishNotification, devices,
      [&](mac::io_iterator_t& found) {
        Drain(found);
        loop.Note([&] { ++begun; });
        // Leaves a gap between begun and ended in which the port is dropped while the callback
        // still runs.
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        ++ended;
      },
      iterator);
  Drain(iterator);
  Macctl("attach flash");
  ASSERT_TRUE(loop.Until([&] { return begun == 1; }));
  // Arrives while the first callback sleeps, so a second notice is due when the port ends.
  Macctl("attach usb-sata");
  // Ending the port has to block until the running callback returns; otherwise ended would still
  // be 0 below.
  port = {};
  EXPECT_EQ(ended, 1);
  // Gives a notice left over from the second drive a chance to show itself.
  loop.Run([] {});
  EXPECT_EQ(begun, 1) << "no other follows";
}

TEST_F(Notifications, APortMayEndInsideItsCallback) {
  bool called = false;
  mac::IOServiceAddMatchingNotification(
      port, mac::kIOPublishNotification, devices,
      [&](mac::io_iterator_t&) {
        // Here the port ends on behalf of the very callback that the end would otherwise wait for,
        // as in the test above; waiting for itself would never finish.
        port = {};
        loop.Note([&] { called = true; });
      },
      iterator);
  Drain(iterator);
  Macctl("attach flash");
  EXPECT_TRUE(loop.Until([&] { return called; }));
}
