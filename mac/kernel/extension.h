// Kernel extensions: folders NAME.kext with Contents/Info.plist and Contents/MacOS/NAME.

#pragma once

#include <optional>
#include <string>

#include "mac/property_list.h"

namespace mac::kernel {

struct Extension {
  std::string binary;  // the driver as a shared object
  Value personality;   // the entry of "IOKitPersonalities" whose "IOClass" was sought
};

// The first installed extension that drives entries of this class.
std::optional<Extension> FindExtension(const std::string& className);

// Loads it for good, so that its classes can be made by name. False: it cannot be loaded.
bool Load(const Extension&);

}  // namespace mac::kernel
