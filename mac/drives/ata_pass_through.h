// ATA commands through a SCSI bridge: block 85h, ATA PASS-THROUGH (16).

#pragma once

#include "mac/drives/ata.h"

namespace mac::drives {

// The task ends with CHECK CONDITION whatever the drive says: the sense data holds its registers.
// Throws Refused for a block that makes no sense.
void PassThrough(Drive&, ScsiTask&, OwnCommands);

}  // namespace mac::drives
