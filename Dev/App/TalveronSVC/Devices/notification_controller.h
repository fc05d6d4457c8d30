// The service's ear for portable drives and card readers: it has the registry report them, and
// hears what is posted of them, also by other programs. On the main thread.

#pragma once

#include <memory>

#include "Dev/App/TalveronSVC/Devices/device_callback.h"
#include "Dev/App/TalveronSVC/Devices/portable_devices.h"
#include "mac/registry.h"

class TalveronSVCNotificationController
    : public std::enable_shared_from_this<TalveronSVCNotificationController> {
 public:
  // None: the registry can't report anything.
  static std::shared_ptr<TalveronSVCNotificationController> init();

  // Watches from now on. What is there already is not reported. Kinds of device that can't be
  // watched are logged. `callback` runs on the main run loop.
  void registerDevNotification(DeviceCallback callback);
  // Runs the main run loop until it is stopped, and watches no longer.
  void run();

 private:
  TalveronSVCNotificationController() = default;

  void Observe(const char* name, _eDeviceNotificationType type);
  bool registerDeviceNotifier(const mac::Value& matching);

  PortableDevices devices_;
  DeviceCallback m_callbackFunc;
  mac::IONotificationPortRef gNotificationPort;  // its callbacks use the members above
};
