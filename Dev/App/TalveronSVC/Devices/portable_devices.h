// Portable drives and card readers, as the registry tells that they come and go. Each change is
// posted to all programs of the user, with the drive's text: "OrvendaDeviceConnected" always,
// "OrvendaDeviceRemoved" while the desktop application runs, which also comes to the front.
//
// Everything happens on the thread that serves the notification port. While a new device has no
// disk yet, that thread waits, and other changes come late and together. So what comes last is told
// last: before an arrival all earlier departures are.

#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "mac/registry.h"

class PortableDevices {
 public:
  // The callbacks of matching notifications: everything that has arrived, or been terminated.
  void notifyConnection(mac::io_iterator_t& arrived);
  void notifyDisconnection(mac::io_iterator_t& removed);

 private:
  void TellOfThoseThatHaveLeft();

  // By the registry entry whose end will be reported: the USB device, but the driver of the
  // Thunderbolt drive. Empty: nobody needs to hear of its end any more.
  std::map<std::uint64_t, std::string> gDevPathMap;
};
