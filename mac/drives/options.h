// Options that every drive has, and the value that each has until it is set.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

// Null: no drive has this option.
const std::string* CommonDefault(const std::string& key);

std::vector<std::string> CommonOptions();  // the keys of all that have one

// Options that become state when they are set, and are shown from it.
bool IsStateOption(const std::string& key);

}  // namespace mac::drives
