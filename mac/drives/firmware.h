// Firmware files and how drives receive them: a head ("MODELFWI", revision, length, sum), then the
// image. What follows the stated length is padding.
//
// All throw Refused: wrong head, gap or sum. The old revision stays then.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

// Takes a chunk; one at offset 0 starts anew. The image lies in the drive's file "firmware".
// `anyHead`: what it is shows only when it is to be used.
void ReceiveFirmware(Drive&, std::uint64_t offset, const std::uint8_t* data, std::uint64_t length,
                     bool anyHead = false);
bool FirmwareComplete(const Drive&);         // as many bytes have come as the head says
std::string ReceivedRevision(const Drive&);  // of a complete, sound image: 8 characters

// Which revision shows: from now on, or from the next reset (relink or loss of power).
void UseFirmware(Drive&, const std::string& revision, bool afterReset = false);

// The revision field of a whole image, 8 bytes as they stand.
Bytes CheckFirmware(const std::uint8_t* image, std::uint64_t length);

// A sound image of that length, at least its head.
Bytes MakeFirmware(const Bytes& revision, std::uint64_t length);

}  // namespace mac::drives
