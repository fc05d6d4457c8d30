/*
 * Notes a disk's mounted volumes, takes the disk offline, and mounts the noted ones again on
 * destruction. The number found at construction is the reference: it is looked up afresh after the
 * unmount and before each mount, and a difference stops the work.
 */
#include "Dev/BL/WHOLEDISK/unmounted_disk.h"

#include "Dev/BL/WHOLEDISK/disk_number.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/mounted_volumes.h"
#include "Dev/Foun/program_output.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/vital_disks.h"

UnmountedDisk::UnmountedDisk(const ISILDevIndexList& drives, unsigned position,
                             const ICPLManager& platform)
    : drives_(drives), position_(position), number_(NumberNow()) {
  // Leaves the object false and its list empty, so the destructor mounts nothing.
  if (!number_ || IsVitalDisk(*number_)) return;
  // Noted before the unmount, and kept if that fails, so volumes already taken off come back.
  for (const mac::StatFs& volume : MountedVolumesOf(*number_))
    volumes_.push_back(volume.f_mntfromname);
  const auto disk = Make<ICPLDisk>(platform);
  // Of a disk that has left, nothing is mounted either.
  unmounted_ = disk && disk->SetDiskOffline(*number_) && NumberNow() == number_;
}

UnmountedDisk::~UnmountedDisk() {
  AtBoundary(L"WHOLEDISK", __func__, [this] {
    for (const std::string& volume : volumes_) {
      if (NumberNow() != number_) return;  // the names are another drive's by now
      if (!ProgramOutput("/usr/sbin/diskutil", {"mount", volume})) {
        TP_LOG_AS("~UnmountedDisk", L"WHOLEDISK", Failure,
                  L"Failed to mount again: " << tp_strutils::UTF8ToWide(volume));
      }
    }
  });
}

std::optional<unsigned char> UnmountedDisk::NumberNow() const {
  return DiskNumberOf(drives_, position_);
}
