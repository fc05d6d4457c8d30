// How a drive is made, set up, and told that it comes and goes.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

// Sets options, inside a change. `fresh`: the drive is being made.
void Configure(Drive&, const Options& given, bool fresh = false);

}  // namespace mac::drives
