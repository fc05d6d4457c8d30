/*
 * Waits for a drive to come back, then formats it in steps that each look up its number anew; the
 * step that fails decides the result.
 */
#include "Dev/App/FeatCommon/reformat.h"

#include "Dev/CPL/disk.h"
#include "mac/clock.h"

Reformatted Reformat(const WholeDrive& drive, ICPLDisk& disk, uint64_t capacity) {
  const auto isThere = [&](bool shortWait) {
    const auto number = drive.DiskNumber();
    return number && disk.CheckDeviceIsAccessible(*number, shortWait);
  };
  mac::Sleep(std::chrono::seconds(5));
  if (!isThere(false)) return Reformatted::kNotBack;

  auto number = drive.DiskNumber();
  if (!number || !disk.InitializeAndFormatDisk(*number, capacity))
    return isThere(true) ? Reformatted::kNotFormatted : Reformatted::kNotBack;
  number = drive.DiskNumber();
  // The volume exists by now, so a failure here still counts as formatted.
  if (!number || !disk.SetAllocationSizeForDisk(*number, capacity))
    return Reformatted::kWithUsualUnits;
  return Reformatted::kDone;
}
