// Sector 0 of a drive's medium, for callers that read it raw: a true master boot record, on GPT
// disks a protective one. Nothing in the layer reads it back.
#pragma once

#include <string>

#include "mac/disks/state.h"

namespace mac::disks {

void WriteBootSector(const State&, const std::string& drive);

}  // namespace mac::disks
