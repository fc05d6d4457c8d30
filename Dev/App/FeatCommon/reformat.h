// The last step of whatever empties a portable drive: its owner gets it back as one volume.
//
//   manager->Relink(disk);  // so that the computer forgets what was on it
//   if (Reformat(*drive, *disk, capacity) == Reformatted::kDone) ...

#pragma once

#include <cstdint>

#include "Dev/App/FeatCommon/whole_drive.h"

class ICPLDisk;

enum class Reformatted {
  kDone,
  kWithUsualUnits,  // there is a volume, but not with the units of 128 KiB
  kNotFormatted,
  kNotBack,  // the drive isn't there any more
};

// ERASES THE DRIVE and leaves one exFAT volume, "NewVolume". Asks for administrator rights. Its
// number is asked for before each step, so that no other drive that gets it is touched. `capacity`
// is the drive's, in bytes.
Reformatted Reformat(const WholeDrive& drive, ICPLDisk& disk, uint64_t capacity);
