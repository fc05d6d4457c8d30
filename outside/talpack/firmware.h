// Packages that bring something to a drive, in one folder "FW":
//
//   DSRD.enc   the list of images: lines that end in CR LF, the last of them "@"
//   NAME.enc   an image; or, when the drive has variants, an archive with NAME_DD000000.enc for
//   each
//
// All of them are encrypted with one key. What is for an internal drive lies in an archive of its
// own, beside the flasher.

#pragma once

#include "outside/talpack/archive.h"
#include "outside/talpack/order.h"

using PackageKey = std::vector<unsigned char>;  // 32 bytes

// The revision that it brings, which is also the image's name.
std::string FirmwareVersion(Order& order);

void FillFirmware(const Archive& archive, const PackageKey& key, const std::string& version,
                  Order& order);
