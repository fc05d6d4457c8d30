// The kernel's names, as drivers write them.

#pragma once

#include "mac/kernel.h"

using namespace mac;          // result codes
using namespace mac::kernel;  // classes
