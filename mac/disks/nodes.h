// The raw nodes /dev/diskN and /dev/rdiskN of whole disks.
#pragma once

#include <string>

#include "mac/disks/picture.h"

namespace mac::disks {

const Entry* DiskOfNode(const Picture&, const std::string& node);  // null: no such node

}  // namespace mac::disks
