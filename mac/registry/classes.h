// The classes of the registry's entries and what they derive from.
#pragma once

#include <string>

namespace mac::registry {

// Whether `className` is `ancestor` or derives from it. An unknown name conforms to nothing.
bool Conforms(const std::string& className, const std::string& ancestor);

}  // namespace mac::registry
