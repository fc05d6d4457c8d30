// A driver of a few lines in place of the USB driver, and an extension folder that names it. It
// notes every call, so that tests see what the runtime asks of a driver, and in which order.

#pragma once

#include <functional>
#include <string>
#include <vector>

#include "mac/user_client.h"

namespace probe {

void Install();  // on this machine, instead of the product's own drivers

std::vector<std::string> TakeCalls();  // since the last time

inline bool probes = true, starts = true;
inline std::function<mac::IOReturn(void* in, void* out)> method;  // selector 0: 8 bytes in and out

mac::io_service_t Entry();  // of the driver of `usb-sata`
mac::IOReturn Open(mac::io_connect_t& connection);

}  // namespace probe
