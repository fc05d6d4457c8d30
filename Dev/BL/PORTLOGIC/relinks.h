// Portable drives that were made to leave the bus, and came back under new registry entries. All
// managers of the process share them, and whoever hears of a device can tell whether it was one of
// these. Any thread may call.

#pragma once

#include <optional>
#include <string>

#include "Dev/BL/PORTLOGIC/manager.h"

// The registry entry that a device path or text names: of the USB device, or of the driver of a
// drive on Thunderbolt. Empty: none.
std::string DeviceIn(const std::string& path);
std::string DeviceOf(const ISILDevIndex& drive);

class Relinks {
 public:
  // A drive that is away. Unless it is told to be back it was none: it hasn't left, or is lost.
  class Away {
   public:
    Away(const std::string& path, unsigned char disk, IPSSD::eRelinkEvent reason);
    ~Away();
    Away(const Away&) = delete;
    Away& operator=(const Away&) = delete;

    void IsBack(const std::string& path);

   private:
    const std::string before_;
    const unsigned char disk_;
    const IPSSD::eRelinkEvent reason_;
  };

  // See `IPSSD::IsNews`.
  static bool IsNews(IPSSD::eDeviceEvent event, const std::string& path);
  // The drive that had this path before.
  static std::optional<unsigned char> FindDisk(const std::string& path);
};
