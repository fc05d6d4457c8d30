/*
 * Joins two ways in which news of devices reaches one callback. Registry notifications for the
 * kinds in the table go to `devices_`, which posts them to all programs; the observers set up here
 * hear those posts, and equally those of other programs, and hand the text to `m_callbackFunc`. So
 * the registry's callbacks never call `m_callbackFunc` themselves. The order is `init`,
 * `registerDevNotification`, `run`, on one thread: the second needs the port that the first
 * creates, and nothing is delivered from the port before its run loop runs.
 */
#include "Dev/App/TalveronSVC/Devices/notification_controller.h"

#include <utility>

#include "Dev/App/TalveronSVC/Devices/device_text.h"
#include "Dev/Foun/ProductData/usb_ids.h"
#include "Dev/Foun/logger.h"
#include "mac/notifications.h"
#include "mac/run_loop.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVCNotificationController";
constexpr char kRegister[] = "-[TalveronSVCNotificationController registerDevNotification:]";
constexpr char kUsbDevice[] = "IOUSBHostDevice";

// The kinds of device that are watched.
constexpr struct Kind {
  const char* className;
  unsigned short vendor;   // 0: any, and any product
  unsigned short product;  // 0: any of the table of portable products
  const char* failure;
  // Logged when not even the matching dictionary could be made. Rows that leave it out log their
  // `failure` text in both cases.
  const char* noDictionary = failure;
} kKinds[] = {
    {kUsbDevice, product::kUsbVendor, 0, "Failed to register notification for RIRA"},
    {kUsbDevice, product::kReaderVendors[0], 0,
     "Failed to register notification for Realtek card reader"},
    {kUsbDevice, product::kReaderVendors[1], 0,
     "Failed to register notification for Sandisk PRO card reader"},
    {kUsbDevice, product::kReaderVendors[2], 0,
     "Failed to register notification for Lexar card reader"},
    {kUsbDevice, product::kBridgeVendor, product::kBridgeRomProduct,
     "Failed to register the ROM mode BB", "Failed to get BBFW dict"},
    {kThunderboltDriver, 0, 0, "Failed to register the Brel device", "Failed to get Brel dict"},
};

// Three forms result: the Thunderbolt row matches by class alone, the bridge row by vendor and one
// product, and the rows with a vendor but product 0 by vendor and any product of the table.
mac::Value createMatchDictionary(const Kind& kind) {
  mac::Value matching = mac::IOServiceMatching(kind.className);
  if (!matching.exists()) {
    TP_LOG(kModule, Failure,
           "Failed to execute the IOServiceMatching " << (kind.vendor == 0 ? "for Kestan " : "")
                                                      << "function");
    return matching;
  }
  if (kind.vendor == 0) return matching;
  matching.set("idVendor", kind.vendor);
  if (kind.product != 0) {
    matching.set("idProduct", kind.product);
  } else {
    mac::Value products = mac::Value::array();
    for (const unsigned short product : product::kPortableProducts) products.add(product);
    matching.set("idProductArray", products);
  }
  return matching;
}

// A notification is armed once everything that it has found is taken out.
void Drain(mac::io_iterator_t& found) {
  // What is taken out here is dropped, which is why devices already attached at registration are
  // not announced.
  while (mac::IOIteratorNext(found)) {
  }
}

}  // namespace

std::shared_ptr<TalveronSVCNotificationController> TalveronSVCNotificationController::init() {
  // The shared pointer must exist before `Observe`, whose `weak_from_this` would give an empty
  // pointer inside the constructor. The constructor is private, so `make_shared` can't be used.
  std::shared_ptr<TalveronSVCNotificationController> controller(
      new TalveronSVCNotificationController);
  controller->Observe("OrvendaDeviceConnected", kDeviceArrived);
  controller->Observe("OrvendaDeviceRemoved", kDeviceRemoved);
  controller->gNotificationPort = mac::IONotificationPortCreate();
  const auto source = mac::IONotificationPortGetRunLoopSource(controller->gNotificationPort);
  // The controller ends here. Its observers stay behind, but their weak pointers have expired and
  // they do nothing.
  if (!source) return nullptr;
  // The source belongs to the loop of the calling thread, and `run` serves the loop of its own
  // caller, so both must be called on the same thread.
  mac::CFRunLoopAddSource(mac::CFRunLoopGetCurrent(), source);
  return controller;
}

// Observers stay until the process ends.
void TalveronSVCNotificationController::Observe(const char* name, _eDeviceNotificationType type) {
  mac::NSDistributedNotificationCenter::defaultCenter().addObserver(
      name, [type, weak = weak_from_this()](const std::optional<std::string>& deviceText) {
        const auto controller = weak.lock();
        // Posts that come before `registerDevNotification` has stored a callback are dropped.
        if (!controller || !controller->m_callbackFunc) return;
        // A post without text is passed on as an empty string, so the receiver still learns that
        // something has changed.
        controller->m_callbackFunc(type, deviceText.value_or(""));
      });
}

void TalveronSVCNotificationController::registerDevNotification(DeviceCallback callback) {
  for (const Kind& kind : kKinds) {
    const mac::Value matching = createMatchDictionary(kind);
    // Each kind stands alone: if one can't be watched, the loop logs it and goes on to the others.
    if (matching.exists() && registerDeviceNotifier(matching)) continue;
    TP_LOG_AS(kRegister, kModule, Failure, (matching.exists() ? kind.failure : kind.noDictionary));
  }
  m_callbackFunc = std::move(callback);
}

// False: arrivals aren't reported.
bool TalveronSVCNotificationController::registerDeviceNotifier(const mac::Value& matching) {
  mac::io_iterator_t gRemovedIter, gAddedIter;
  // A failure here is logged but does not change the result, which speaks of arrivals only.
  if (mac::IOServiceAddMatchingNotification(
          gNotificationPort, mac::kIOTerminatedNotification, matching,
          [this](mac::io_iterator_t& removed) { devices_.notifyDisconnection(removed); },
          gRemovedIter) != mac::kIOReturnSuccess) {
    TP_LOG(kModule, Failure, "Failed to register notification - disconnection");
  }
  Drain(gRemovedIter);
  const bool registered =
      mac::IOServiceAddMatchingNotification(
          gNotificationPort, mac::kIOPublishNotification, matching,
          [this](mac::io_iterator_t& arrived) { devices_.notifyConnection(arrived); },
          gAddedIter) == mac::kIOReturnSuccess;
  if (!registered) TP_LOG(kModule, Failure, "Failed to register notification - connection");
  Drain(gAddedIter);
  return registered;
}

void TalveronSVCNotificationController::run() {
  mac::CFRunLoopRun();
  TP_LOG_AS("-[TalveronSVCNotificationController run]", kModule, Info,
            "TalveronSVCNotificationController run loop stopped");
  // Giving up the port ends the watch while `devices_`, which its callbacks reach through `this`,
  // still exists.
  gNotificationPort = {};
}
