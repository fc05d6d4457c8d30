// What the watchers tell of drives that come and go.

#pragma once

#include <functional>
#include <string>

enum _eDeviceNotificationType { kDeviceArrived = 1, kDeviceRemoved = 2 };

// With the text by which the drive is known; an arrival may come without one.
using DeviceCallback = std::function<void(_eDeviceNotificationType, const std::string& deviceText)>;
